import '#containers/shared-ui/select/customSelect';
import { isBankLimitReached } from '#containers/linked-bank/bankLists';
import {
  chosenInstitution,
  describeChoice,
  fillInstitutions,
  noteOf,
  offeredInstitutions,
  reasonOf,
} from '#containers/linked-bank/institutionChoice';
import { UiElement } from '#core/elements/element';
import { UiEvents } from '#core/elements/uiEvents';
import { whileBusy } from '#core/elements/whileBusy';
import { EventBus } from '#core/eventBus';
import type { LumetoService } from '#core/service/lumetoService';
import { UserState } from '#core/state/userState';
import { showSettingsWarning } from '../../settingsWarning';

const select = 'bankInstitution';
const anotherAccount = 'Another account at a linked bank? Disconnect that bank, and link it again with all its accounts.';

/** The bank to link next. */
export class BankChoice {
  private bankInstitutionsAvailable = false;
  private reading = 0;
  /** Why there was nothing to choose from. */
  private told = '';

  constructor(private readonly service: LumetoService) {}

  onInit(): void {
    document.getElementById(select)?.addEventListener('change', () => this.connectionLimit());
    UiEvents.onClick('#openBankingConnect', (_event, button) => {
      const chosen = chosenInstitution(select);
      if (chosen) void whileBusy(button, () => EventBus.emitAsync('LinkedBank:Reconnect', { bank: chosen.value, name: chosen.label }));
    });
  }

  async appendBankInstitutions(): Promise<void> {
    const reading = (this.reading += 1);
    if (!this.bankInstitutionsAvailable) fillInstitutions(select, 'Loading Banks…');
    const reply = await this.service.getBankInstitutions().catch(() => null);
    if (reading !== this.reading) return;
    const { CONNECTED, PENDING } = UserState.BANKS;
    const offered = offeredInstitutions(reply, [...CONNECTED, ...PENDING]);
    fillInstitutions(select, describeChoice(reply, offered), offered);
    UiElement.getId('bankChoiceNote').text(noteOf(reply) || (reply?.success && CONNECTED.length > 0 ? anotherAccount : ''));
    const reason = reasonOf(reply);
    if (reason && reason !== this.told) showSettingsWarning('Banks Temporarily Unavailable', reason);
    this.told = reason;
    this.bankInstitutionsAvailable = offered.length > 0;
    this.connectionLimit();
  }

  /** Whoever works by keyboard goes on here when the button that they pressed is disabled by now, or gone. */
  focusAfterwards(): void {
    if (document.activeElement === document.body) document.getElementById(select)?.focus({ preventScroll: true });
  }

  connectionLimit(): void {
    const isReached = isBankLimitReached();
    const button = document.getElementById('openBankingConnect') as HTMLButtonElement;
    button.textContent = isReached ? 'Limit Reached' : 'Connect Bank';
    button.disabled = isReached || !chosenInstitution(select);
  }
}
