export const REPORT_TONES = ['bad', 'good', 'neutral', 'quiet', 'watch'] as const;

export type ReportTone = (typeof REPORT_TONES)[number];

/** A completed month that has a report. */
export interface MonthlyReportMonth {
  year: number;
  /** From 1. */
  month: number;
  /** "January". */
  label: string;
  generatedAt: string | null;
  seenAt: string | null;
}

interface ReportPeriod {
  year: number;
  month: number;
  label: string;
  shortLabel?: string;
  seenAt: string | null;
}

export interface ReportFigure {
  label: string;
  value: number | string | null;
  format: 'currency' | 'percent' | 'number';
  tone: ReportTone;
}

export interface ReportMetric extends ReportFigure {
  context: string;
}

export interface ReportPoint extends ReportFigure {
  text: string;
}

export interface ReportSection {
  id: string;
  eyebrow: string;
  title: string;
  body: string;
  tone: ReportTone;
  metrics: ReportMetric[];
  points: ReportPoint[];
}

export interface ScoreRow {
  value: number;
  label: string;
  title: string;
  body: string;
  tone: ReportTone;
}

export interface MonthlyReport {
  feature: 'monthly-report';
  generatedAt: string;
  seenAt: string | null;
  period: ReportPeriod;
  summary: {
    headline: string;
    opening: string;
    /** Null when nothing in the month can be scored. */
    score: { value: number; label: string; tone: ReportTone } | null;
    scoreRows: ScoreRow[];
  };
  sections: ReportSection[];
}

/** What a score from 0 to 100 means. */
const grades: { from: number; tone: ReportTone; label: string }[] = [
  { from: 80, tone: 'good', label: 'Strong month with clear progress.' },
  { from: 62, tone: 'neutral', label: 'Stable month with a few useful signals.' },
  { from: 45, tone: 'watch', label: 'Mixed month with specific pressure points.' },
  { from: -Infinity, tone: 'bad', label: 'Pressure month that needs attention.' },
];

export function gradeOf(score: number): { tone: ReportTone; label: string } {
  const { tone, label } = grades.find(({ from }) => score >= from)!;
  return { tone, label };
}

export function clampScore(value: number): number {
  return Math.round(Math.min(100, Math.max(0, value)));
}
