/** From the lowest to the highest: the settings lie over the workspace, and dialogs over both. */
export type Layer = 'workspace' | 'settings' | 'dialog';

/** Whether the user would see what opens there. Below a cover it would take, unseen, whatever is typed next. */
export function isInSight(layer: Layer = 'workspace'): boolean {
  if (layer === 'dialog') return true;
  if (document.querySelector('.dialog-backdrop[aria-hidden="false"]')) return false;
  return layer === 'settings' || !document.querySelector('.main[inert]');
}
