import { contextHelp } from './steps/applicationSteps';
import { fullTour } from './steps/fullTour';
import type { TourStep } from './steps/tourStep';
import { tourScopes, type TourScope, type TourSeedDomain } from './tourScopes';

export interface TourOption {
  key: string;
  label: string;
}

/** The whole walk; every other tour is a part of it. */
export const fullTourKey = 'full';

/** Every tour that can be started, the whole one first. */
export function getTourOptions(): TourOption[] {
  return [{ key: fullTourKey, label: 'Start Full Tour' }, ...tourScopes.map(({ key, label }) => ({ key, label }))];
}

/** An unknown scope means the whole tour. */
export function normaliseScope(scope: unknown): string {
  return findScope(scope)?.key ?? fullTourKey;
}

export function getSteps(scope: string): TourStep[] {
  const found = findScope(scope);
  return found ? [...scopedSteps(found), endStep(found)] : fullTour.flatMap(({ steps }) => steps);
}

export function getSeedDomains(scope: string): ReadonlySet<TourSeedDomain> {
  return new Set(findScope(scope)?.seeds ?? ['all']);
}

/** What "Skip to …" jumps over: an area of the whole tour, or a short tour as a whole. */
export function getSectionKey({ action }: TourStep, scope: string): string {
  if (action === 'finish') return action;
  return findScope(scope)?.key ?? fullTour.find(({ steps }) => steps.some((step) => step.action === action))?.section ?? action;
}

/** The first step after `index` that belongs to another section; -1 when there is none. */
export function getNextSectionIndex(steps: readonly TourStep[], index: number, scope: string): number {
  const section = getSectionKey(steps[index], scope);
  return steps.findIndex((step, at) => at > index && getSectionKey(step, scope) !== section);
}

export function getSectionLabel(key: string): string {
  return key === 'finish' ? 'Finish' : (findScope(key)?.label ?? key);
}

function findScope(scope: unknown): TourScope | undefined {
  const key = String(scope ?? '').trim();
  return tourScopes.find((known) => known.key === key);
}

function scopedSteps({ key, actions, steps }: TourScope): readonly TourStep[] {
  if (steps) return steps;
  return fullTour.flatMap((part) =>
    actions ? part.steps.filter(({ action }) => actions.includes(action)) : part.section === key ? part.steps : [],
  );
}

function endStep({ label, endTitle = `End of ${label} Tour` }: TourScope): TourStep {
  return {
    action: 'finish',
    placement: 'centre',
    title: endTitle,
    description: `You have finished the ${label.toLowerCase()} tour. ${contextHelp}`,
  };
}
