import { UiElement } from '#core/elements/element';
import { findInstitutionLogo } from '#core/ledger/bankLogos';
import { html, optionMarkup } from '#core/markup';
import type { ReplyTo } from '#core/service/contractClient';
import type { BankConnection } from '#domain/banks';

interface InstitutionOption {
  label: string;
  /** The aggregator's institution id. */
  value: string;
}

type Offer = ReplyTo<'GET /goCardless/institutions'> | null;

function readInstitutions(reply: Offer): InstitutionOption[] {
  if (reply?.success !== true || !Array.isArray(reply.institutions)) return [];
  return reply.institutions.map((entry: Partial<InstitutionOption> | null) => ({
    label: String(entry?.label ?? '').trim(),
    value: String(entry?.value ?? '').trim(),
  }));
}

/** What may still be linked: each bank once, without those that are linked or waiting for approval. */
export function offeredInstitutions(reply: Offer, linked: readonly BankConnection[]): InstitutionOption[] {
  const taken = new Set(linked.map(({ bank }) => bank));
  return readInstitutions(reply).filter(({ label, value }) => {
    if (!label || !value || taken.has(value)) return false;
    taken.add(value);
    return true;
  });
}

/** Why the banks can't be listed, where the server knows. */
export const reasonOf = (reply: Offer): string => (reply?.success === false && reply.message) || '';

/** What the banks on offer are, where that isn't plain. */
export const noteOf = (reply: Offer): string => (reply?.success && reply.note) || '';

export function describeChoice(reply: Offer, offered: readonly InstitutionOption[]): string {
  if (offered.length > 0) return 'Select a Bank';
  if (reply?.success !== true) return 'Banks Temporarily Unavailable';
  return reply.supported === false ? 'No Banks Available for Your Region' : 'No Additional Banks Available';
}

/** Shows a text in the place of a choice, and what there is to choose. What was chosen stays, if it is still there. */
export function fillInstitutions(selectId: string, placeholder: string, institutions: readonly InstitutionOption[] = []): void {
  const select = UiElement.getId<HTMLElementTagNameMap['custom-select']>(selectId);
  if (!select.el) return;
  const chosen = institutions.find(({ value }) => value === select.value())?.value;
  select.value('').html(html`<option disabled selected data-remove="true">${placeholder}</option>${institutions.map(optionMarkup)}`);
  select.el.parseOptions();
  if (chosen) select.value(chosen);
  select.el.disabled = institutions.length === 0;
}

export function chosenInstitution(selectId: string): InstitutionOption | null {
  const select = document.querySelector(`custom-select#${selectId}`) as HTMLElementTagNameMap['custom-select'] | null;
  const [chosen] = select?.getSelectedOptions() ?? [];
  return chosen?.value && chosen.text ? { label: chosen.text, value: chosen.value } : null;
}

/** In the dialog that waits for the bank's answer. Without a logo there is no place for one either. */
export function showInstitutionLogo(institutionId: string): void {
  const logo = findInstitutionLogo(institutionId);
  UiElement.getId('connectionLogo').setDivImage(logo).el?.toggleAttribute('hidden', !logo);
}
