import { page } from 'vitest/browser';

/** An empty dark page of 800 by 600, with room around the control that is tried on it. */
export async function openStage(): Promise<HTMLElement> {
  document.documentElement.dataset.theme = 'dark';
  await page.viewport(800, 600);
  const stage = document.createElement('main');
  stage.style.cssText = 'position: fixed; inset: 0; padding: 20px';
  document.body.append(stage);
  return stage;
}
