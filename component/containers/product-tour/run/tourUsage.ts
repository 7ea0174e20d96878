import { QemClient } from '#core/usage/qemClient';
import type { TourStep } from '../steps/tourStep';

export interface TourPlace {
  source: string;
  scope: string;
  steps: readonly TourStep[];
  index: number;
}

const longestId = 80;

/** `bulkImportIfBlock` is told as bulk_import_if_block. */
export function getTelemetryStepId({ action }: TourStep, index: number): string {
  return (action || `step_${index + 1}`)
    .trim()
    .replace(/([a-z\d])([A-Z])/g, '$1_$2')
    .replace(/[^\w-]+/g, '_')
    .replace(/_+/g, '_')
    .replace(/^_|_$/g, '')
    .toLowerCase()
    .slice(0, longestId);
}

const tour = ({ source, scope }: TourPlace) => ({ source, tour_scope: scope });

const step = (place: TourPlace) => ({
  ...tour(place),
  step_id: getTelemetryStepId(place.steps[place.index], place.index),
  step_index: place.index + 1,
});

/** What the tour tells of itself, each with where it was then. */
export const TourUsage = {
  started: (place: TourPlace) => both('started', tour(place)),
  completed: (place: TourPlace) => both('completed', { ...tour(place), total_steps: place.steps.length }),
  skipped: (place: TourPlace) => both('skipped', step(place)),
  restarted: (place: TourPlace) => QemClient.capture('tour_restarted', tour(place)),
  viewed: (place: TourPlace) => QemClient.capture('tour_step_viewed', { ...step(place), total_steps: place.steps.length }),
  wentOn: (place: TourPlace) => QemClient.capture('tour_step_next_clicked', step(place)),
  wentBack: (place: TourPlace) => QemClient.capture('tour_step_back_clicked', step(place)),
  skippedSection: (place: TourPlace, section: string) =>
    QemClient.capture('tour_step_next_clicked', { ...step(place), navigation: 'skip_section', section_id: section }),
};

function both(what: string, properties: Record<string, unknown>): void {
  QemClient.capture(`tour_${what}`, properties);
  QemClient.capture(`product_tour_${what}`, properties);
}
