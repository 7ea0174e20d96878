/*
 * Works out the scores that the report page shows. Those given in the summary come first; a
 * summary without rows falls back to the tones of the sections, unless its score is null.
 * monthlyScoreOf and isScored both build on scoreRowsOf, so the total and the breakdown rest on
 * the same rows.
 */
import { clampScore, gradeOf, REPORT_TONES, type MonthlyReport, type ReportTone } from '#domain/monthlyReport';

interface Score {
  value: number;
  label: string;
  tone: ReportTone;
}

export interface ShownScoreRow extends Score {
  title: string;
  body: string;
}

/** For a report that scores no areas itself. */
const scoreOfTone: Record<ReportTone, number> = { bad: 28, good: 92, neutral: 74, quiet: 66, watch: 52 };

export function normaliseTone(tone: unknown): ReportTone {
  return REPORT_TONES.find((known) => known === tone) ?? 'neutral';
}

function scoreValue(value: unknown): number | null {
  return typeof value === 'number' && Number.isFinite(value) ? clampScore(value) : null;
}

export function scoreRowsOf({ summary, sections }: MonthlyReport): ShownScoreRow[] {
  // Rows without a usable number are dropped, and the sections don't step in even if none is left.
  if (summary?.scoreRows?.length > 0)
    return summary.scoreRows.flatMap(({ label, title = '', body = '', tone, ...row }) => {
      const value = scoreValue(row.value);
      return value === null
        ? []
        : { value, label: label || 'Report area', title, body, tone: tone ? normaliseTone(tone) : gradeOf(value).tone };
    });
  // The server found nothing in this month that can be scored.
  if (summary?.score === null) return [];
  // A section marked watch gets 52, and its shown tone is then graded from that number.
  return sections.map(({ eyebrow, title, body, tone }) => {
    const value = scoreOfTone[normaliseTone(tone)];
    return { value, label: eyebrow || title || 'Report area', title, body, tone: gradeOf(value).tone };
  });
}

/** A month that the ledger knows only in part isn’t. */
export function isScored(report: MonthlyReport): boolean {
  return scoreValue(report.summary?.score?.value) !== null || scoreRowsOf(report).length > 0;
}

export function monthlyScoreOf(report: MonthlyReport): Score {
  const { score } = report.summary ?? {};
  const given = scoreValue(score?.value);
  if (score && given !== null) {
    const grade = gradeOf(given);
    return { value: given, label: score.label || grade.label, tone: score.tone ? normaliseTone(score.tone) : grade.tone };
  }
  const rows = scoreRowsOf(report);
  // Without this the mean would divide by zero.
  if (rows.length === 0) return { value: 0, tone: 'quiet', label: 'Not enough data to score yet' };
  // Sections marked bad, good and neutral give (28 + 92 + 74) / 3 = 64.67, shown as 65.
  const value = Math.round(rows.reduce((sum, row) => sum + row.value, 0) / rows.length);
  return { value, ...gradeOf(value) };
}
