import { isUserBusy } from '#containers/shared-ui/unfinished/userBusy';
import { formatMoney } from '#core/amounts';
import { EventBus } from '#core/eventBus';
import { pause } from '#core/motion/motion';
import { sumOf } from '#domain/money';

const lookMs = 1000;
/** Then the history of notifications keeps it. */
const shownMs = 30_000;

const accounts = () => EventBus.get('BrokerageCapital:Accounts') ?? [];

/** What was invested there when the opening balance was counted, if the brokerage was linked later. Zero until all amounts are confirmed. */
export function investedAtOpening(brokerage = ''): number {
  if (accounts().some(({ confirmationRequired }) => confirmationRequired)) return 0;
  return sumOf(accounts().map(({ atOpening }) => (atOpening?.brokerage === brokerage ? atOpening.amount : 0)));
}

/** What is invested leaves the main account, and only the user knows whether their opening balance had it. Each brokerage is asked about once. */
export async function askAboutOpening(): Promise<void> {
  const linkedLater = accounts().flatMap(({ atOpening }) => atOpening?.brokerage ?? []);
  // The newest first: of the others the notifications mostly know already.
  for (const brokerage of new Set(linkedLater.reverse())) {
    while (isUserBusy()) await pause(lookMs);
    const amount = investedAtOpening(brokerage);
    if (amount <= 0) continue;
    EventBus.emit('Notification:Show', {
      tone: 'info',
      eyebrow: 'Investment accounting',
      title: `Is ${formatMoney(amount)} missing from your opening balance?`,
      message: `Your shares at ${brokerage} had cost that by then, with the cash beside them. If you didn’t count it, your main account is too low now.`,
      sourceKey: `opening-balance:${brokerage}`,
      action: { event: 'Transaction:EditOpening', label: 'Add It' },
      duration: shownMs,
    });
    // The next one would take its place.
    await pause(shownMs);
  }
}
