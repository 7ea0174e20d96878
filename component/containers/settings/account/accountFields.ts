import { UiElement } from '#core/elements/element';

/** The five inputs that are saved together. */
export const accountFieldIds = {
  username: 'settingsAccountUsername',
  email: 'settingsAccountEmail',
  currentPassword: 'settingsAccountCurrentPassword',
  newPassword: 'settingsAccountNewPassword',
  confirmPassword: 'settingsAccountConfirmPassword',
} as const;

export type AccountField = keyof typeof accountFieldIds;
export const passwordFields = ['currentPassword', 'newPassword', 'confirmPassword'] as const satisfies AccountField[];

export const inputOf = (field: AccountField) => document.getElementById(accountFieldIds[field]) as HTMLInputElement;

/** As typed: passwords may begin or end with a blank. */
export const typedIn = (field: AccountField): string => inputOf(field).value;

export function markFields(...fields: AccountField[]): void {
  for (const field of fields) UiElement.getId(accountFieldIds[field]).invalidInput();
  inputOf(fields[0])?.focus();
}

/** Addresses are the same whatever their letter case. */
export const normaliseAddress = (address: string): string => address.trim().toLowerCase();
