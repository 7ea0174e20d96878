import { html, type Markup } from '#core/markup';
import type { Fund, SinkingFundStat } from './funds';

export function safeColour(colour: string): string {
  const trimmed = colour.trim();
  return /^#[0-9a-f]{3,8}$/i.test(trimmed) ? trimmed : '';
}

function amountField(className: string, placeholder: string, button: string, icon: string, label: string): Markup {
  return html`<div class="goalAmount">
    <input class="${className} input" type="text" placeholder="${placeholder}" aria-label="${placeholder}" autocomplete="off" />
    <button class="${button} button-icon" type="button" aria-label="${label}"><i class="${icon}"></i></button>
  </div>`;
}

/** One fund. Its figures are written into it, whenever they change. */
export function goal({ name }: Pick<Fund, 'name'>): Markup {
  return html`<article class="goal" data-fund="${name}">
    <div class="goalHeader">
      <h3 class="goalName truncate">${name}</h3>
      <p class="goalProgressAmounts"><span class="goalFunded"></span> <span class="muted">of <span class="goalTarget"></span></span></p>
      <button class="toggleGoalDropdown button-icon" type="button" aria-haspopup="dialog" aria-expanded="false" aria-label="Open ${name} menu"><i class="icon-ellipsis"></i></button>
      <div class="goalDropdown menu" role="dialog" aria-label="${name} actions" popover="manual">
        ${amountField('goalInputAmount', 'Fund amount', 'fundGoal', 'icon-arrow-down', `Put aside for ${name}`)}
        ${amountField('takeInputAmount', 'Return amount', 'takeGoal', 'icon-undo-2', `Return from ${name}`)}
        <div class="goalMenuItems" role="menu" aria-label="${name}"></div>
      </div>
    </div>
    <div class="progressBarContainer" aria-hidden="true"><div class="progressBar"></div></div>
  </article>`;
}

export function goalMenuItems({ stat, isInUse }: Pick<Fund, 'stat' | 'isInUse'>): Markup {
  const deletion = html`<button class="goalMenuItem deleteGoal menu-item" type="button" role="menuitem"${isInUse ? html` disabled` : ''}>
    <i class="icon-clear"></i>${isInUse ? 'Delete (in use)' : 'Delete'}
  </button>`;
  return html`${viewSpending(stat)}<button class="goalMenuItem editSinkingFund menu-item" type="button" role="menuitem"><i class="icon-edit"></i>Edit</button>${deletion}`;
}

function viewSpending(stat?: SinkingFundStat): Markup | '' {
  if (!stat || stat.count <= 0) return '';
  const label = `View ${stat.count} ${stat.count === 1 ? 'Transaction' : 'Transactions'}`;
  return html`<button class="goalMenuItem viewFundSpending menu-item" type="button" role="menuitem"><i class="icon-list-filter"></i>${label}</button>`;
}

/** Takes the place of the fund's own line. */
export function goalEditor({ name, colour }: Pick<Fund, 'name' | 'colour'>): Markup {
  return html`<div class="goalEditor" role="group" aria-label="Edit ${name}">
    <input class="goalEditInput input" data-sinking_edit_field="name" type="text" value="${name}" maxlength="100" autocomplete="off" spellcheck="false" aria-label="Sinking fund name" />
    <input class="goalEditInput input" data-sinking_edit_field="target" type="text" autocomplete="off" aria-label="Sinking fund target amount" />
    <custom-colour-picker class="goalEditColour input" data-sinking_edit_field="colour" value="${safeColour(colour) || '#ffffff'}" aria-label="Sinking fund colour"></custom-colour-picker>
    <button class="saveSinkingFundEdit button-icon" type="button" aria-label="Save sinking fund changes" disabled><i class="icon-check"></i></button>
    <button class="closeSinkingFundEdit button-icon" type="button" aria-label="Cancel sinking fund changes"><i class="icon-clear"></i></button>
    <p class="sinkingFundEditStatus" role="status"></p>
  </div>`;
}
