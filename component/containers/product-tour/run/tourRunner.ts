import { Loader } from '#containers/loader/loader';
import { LoadingLogoAnimation } from '#containers/loader/loadingLogoAnimation';
import { EventBus } from '#core/eventBus';
import type { LumetoService } from '#core/service/lumetoService';
import { fullTourKey, normaliseScope } from '../tourCatalogue';
import { TourInput } from '../view/tourInput';
import type { TourView } from '../view/tourView';
import { changesSaved, UnsavedChange } from './changesSaved';
import { Completion } from './completion';
import { TourUsage } from './tourUsage';
import { TourWalk, type StepRoutines } from './tourWalk';
import { TourWorkspace, type Sandbox } from './tourWorkspace';

export interface TourLaunchOptions {
  scope?: string;
  source?: string;
}

interface Parts {
  view: TourView;
  sandbox: Sandbox;
  routines: StepRoutines;
  service: Pick<LumetoService, 'markIntroSeen'>;
}

/** `saving`: the workspace is the user's again, but the server hasn't noted yet that they know their way. */
type TourPhase = 'idle' | 'loading' | 'running' | 'ending' | 'saving';

/** Nobody has to wait longer than this without a way out. */
const patienceMs = 4000;
const failedStart = 'The tour could not load. Check your connection and try again.';
const failedSave = 'The tour data was removed, but Lumeto could not save completion. Try Jump In again once the connection is available.';

/** Leads a person into a tour, behind the loading screen, and out of it again into their own workspace. */
export class TourRunner {
  private phase: TourPhase = 'idle';
  private walk: TourWalk | null = null;
  private workspace: TourWorkspace | null = null;
  private patience = 0;
  private readonly input: TourInput;
  private readonly completion: Completion;

  constructor(private readonly parts: Parts) {
    this.completion = new Completion(parts.service);
    this.input = new TourInput(() => parts.view.element, {
      press: {
        productTourBack: () => this.walk?.previous(),
        productTourEnd: () => this.endTour(),
        productTourNext: () => this.next(),
        productTourSkipSection: () => this.walk?.skipSection(),
        productTourStartOver: () => this.walk?.startOver(),
      },
      next: () => this.next(),
      previous: () => this.walk?.previous(),
      place: (options) => (this.walk?.isFree || this.phase === 'saving') && parts.view.position(options),
    });
  }

  async startTour({ scope, source = '' }: TourLaunchOptions = {}): Promise<void> {
    if (this.phase !== 'idle') return;
    this.phase = 'loading';
    const { view, sandbox, routines } = this.parts;
    const walk = new TourWalk(normaliseScope(scope), ['docs', 'help'].includes(source) ? source : 'intro', view, routines, () =>
      sandbox.syncTourPresentationState(),
    );
    this.walk = walk;
    this.workspace = new TourWorkspace(sandbox);
    TourUsage.started(walk.place);
    try {
      await this.load(walk, this.workspace);
    } catch (failure) {
      if (this.walk !== walk) return;
      console.warn('Unable to start the product tour.', failure);
      await this.giveUp(failure instanceof UnsavedChange ? failure.message : failedStart);
    }
  }

  /** Also while the tour loads or a step is on its way. */
  async endTour(): Promise<void> {
    if (this.phase === 'saving') return this.leaveUnsaved();
    if (this.phase === 'loading') return this.cancel();
    if (this.phase !== 'running' || !this.walk) return;
    TourUsage.skipped(this.walk.place);
    await this.finishTour(this.walk);
  }

  /** Leaves nothing of the tour, at once. */
  destroy(): void {
    window.clearTimeout(this.patience);
    if (this.phase === 'loading') void Loader.revealWorkspace({ resize: false });
    void this.walk?.stop();
    this.walk = null;
    this.phase = 'idle';
    this.input.stop();
    this.parts.view.hide();
    this.workspace?.giveBackAtOnce();
  }

  private async next(): Promise<void> {
    if (this.phase === 'saving') return this.saveCompletion();
    if (this.phase !== 'running' || !this.walk?.isFree) return;
    if (!this.walk.isAtEnd) return this.walk.next();
    TourUsage.completed(this.walk.place);
    await this.finishTour(this.walk);
  }

  /** Whoever has destroyed the tour meanwhile wants nothing more of it. */
  private async load(walk: TourWalk, workspace: TourWorkspace): Promise<void> {
    const { view, sandbox } = this.parts;
    const isStale = () => this.walk !== walk;
    this.input.listen();
    await Loader.toggle(true, { context: 'product-tour', fadeIn: true, replayLogo: true });
    if (isStale()) return;
    this.patience = window.setTimeout(() => view.offerExit(), patienceMs);
    EventBus.emit('Loader:Status', { name: 'Tour data', progress: 10 });
    await sandbox.load(walk.scope);
    // The copy that is put back at the end must hold nothing that the server may still refuse.
    await changesSaved();
    if (isStale()) return;
    EventBus.emit('Loader:Status', { name: 'Tour views', progress: 40 });
    await workspace.lend();
    if (isStale()) return;
    EventBus.emit('Loader:Status', { name: 'First step', progress: 90 });
    window.clearTimeout(this.patience);
    view.prepare();
    await walk.begin();
    if (isStale()) return;
    EventBus.emit('Loader:Status', { name: 'Done', progress: 100 });
    view.show();
    await Loader.revealWorkspace({ resize: false });
    if (isStale()) return;
    // Before, an impatient key would pass over steps that nobody has seen.
    this.phase = 'running';
    view.focusControls();
  }

  private async cancel(): Promise<void> {
    this.phase = 'ending';
    if (this.walk) TourUsage.skipped(this.walk.place);
    await this.giveUp();
  }

  private async giveUp(message = ''): Promise<void> {
    window.clearTimeout(this.patience);
    this.input.stop();
    this.parts.view.hide();
    const { walk } = this;
    // What the start still waits for is no longer wanted.
    this.walk = null;
    await this.giveBack(walk);
    // Whoever wants to leave has seen enough of the logo.
    LoadingLogoAnimation.start(false);
    await Loader.revealWorkspace({ resize: false });
    this.workspace?.focus();
    this.phase = 'idle';
    if (message) EventBus.emit('Notification:Show', { tone: 'error', title: 'Product tour unavailable', message });
  }

  private async finishTour(walk: TourWalk): Promise<void> {
    const { view } = this.parts;
    this.phase = 'ending';
    void walk.stop();
    const isWelcome = walk.source === 'intro' && walk.scope === fullTourKey;
    const saved = isWelcome ? this.completion.save() : Promise.resolve(true);
    await view.cover();
    await this.giveBack(walk);
    const isSaved = await saved;
    if (this.walk !== walk) return;
    if (isSaved) return this.leave();
    this.phase = 'saving';
    view.renderRetry(walk.steps, walk.scope, failedSave);
    view.show();
    view.focusControls();
  }

  private async giveBack(walk: TourWalk | null): Promise<void> {
    await walk?.stop();
    await this.workspace
      ?.giveBack(() => this.parts.routines.closeTransientPanels())
      .catch((failure) => console.warn('Unable to refresh the restored workspace.', failure));
  }

  private async saveCompletion(): Promise<void> {
    this.phase = 'ending';
    const isSaved = await this.completion.save();
    if (!this.walk) return;
    if (isSaved) return this.leave();
    this.phase = 'saving';
    this.parts.view.say('It could not be saved this time either.');
  }

  /** Nobody is kept from their workspace by what the server can't do. */
  private leaveUnsaved(): Promise<void> {
    this.phase = 'ending';
    void this.completion.saveLater();
    return this.leave();
  }

  private async leave(): Promise<void> {
    this.input.stop();
    await this.parts.view.leave(() => this.workspace?.focus());
    this.walk = null;
    this.workspace = null;
    this.phase = 'idle';
  }
}
