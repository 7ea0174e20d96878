import type { LumetoService } from '#core/service/lumetoService';
import type { ResourceName } from '#domain/resources';
import type { QuestionTexts } from './question';
import type { SettingsDraft } from './settingsDraft';

/** What a tab gets of the panel around it. */
export interface SettingsPanel {
  readonly service: LumetoService;
  /** What waits for Save. A tab that acts at once has no use for it. */
  readonly draft: SettingsDraft;
  openTab(id: string): void;
  /** Closes the panel; false when the user would rather keep what they have edited. */
  leave(): Promise<boolean>;
  /** True when the user says yes; any other way out of the dialog is a no. */
  ask(texts: QuestionTexts): Promise<boolean>;
  /** For what a tab keeps beside the draft: Save shows as long as one of them has changes. */
  syncDirtyState(): void;
}

/** The life of a tab's own code. Its page stands in the document from before `onInit` on, and stays. */
export interface SettingsTab {
  onInit?(): void;
  /** The panel opens, with everything as it was saved. */
  onOpen?(): void;
  /** Draws everything: whenever the panel opens, and when somebody else changes what it follows. */
  render?(): void;
  /** Everything else may change without disturbing whoever works here. Without it a tab follows all there is. */
  readonly follows?: ResourceName;
  /** What it keeps beside the draft was edited. */
  readonly hasChanges?: boolean;
  /** Nothing can be saved until the user has done something here. */
  readonly holdsSave?: boolean;
  /** False when something can't be saved as it is, which the tab has told the user. */
  check?(): boolean;
  /** Everything can be saved: asks before what can't be taken back. */
  confirm?(): Promise<boolean>;
  /** Saves what it keeps beside the draft, before the draft itself. False when the server has refused it. */
  save?(): Promise<boolean>;
  /** The user has turned to this tab. */
  onShow?(): void;
  /** The panel closes; dialogs and edits of the tab go with it. False keeps it open, while something is being saved. */
  onClose?(): boolean | void;
}
