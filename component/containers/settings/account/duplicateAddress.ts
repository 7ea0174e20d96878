import { showSettingsWarning } from '../settingsWarning';
import { markFields } from './accountFields';

/** The server says so in these words alone. */
export function isDuplicateAddress(message = ''): boolean {
  return message.trim().toLowerCase() === 'that email address is already in use.';
}

export function showDuplicateAddress(): void {
  markFields('email');
  showSettingsWarning('Email Already In Use', 'That email address is already in use. Use a different email address.', 'error');
}
