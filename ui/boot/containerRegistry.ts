import type { Container, PollingTask } from '#core/container';
import type { ContainerEntry } from '#core/containerHost';

type Group = 'public' | 'safeGuard';

export interface PollEntry {
  poll: new () => PollingTask;
}

export interface ServiceEntry {
  service: new () => Pick<Container, 'onInit'>;
}

/** The public group loads before anyone signs in, the safeguarded one after; each in the order of its list. */
export const ContainerRegistry = {
  containerGroups: {
    public: [],
    safeGuard: [],
  } as Record<Group, ContainerEntry[]>,

  /** Takes the safeguarded group's place until the user has set up their workspace. */
  onboardingGroup: [] as ContainerEntry[],

  pollGroups: {
    public: [],
    safeGuard: [],
  } as Record<Group, PollEntry[]>,

  serviceGroups: {
    public: [],
    safeGuard: [],
  } as Record<Group, ServiceEntry[]>,
};
