import { chooseAppearance, currentAppearance, initAppearance } from '#core/appearance/appearance';
import { html } from '#core/markup';
import { warmSharedControls } from '../ui/boot/sharedControls';
import { charts } from './charts/charts';
import { dateAndColour } from './dateAndColour';
import { selectAndTooltip } from './selectAndTooltip';

const examples = [charts, selectAndTooltip, dateAndColour];

const byId = (id: string) => document.getElementById(id)!;
const otherTheme = () => (currentAppearance().theme === 'dark' ? 'light' : 'dark');
const nameTheme = () => (byId('exampleTheme').textContent = otherTheme() === 'dark' ? 'Dark theme' : 'Light theme');

await initAppearance();
warmSharedControls();
nameTheme();
byId('exampleTheme').onclick = () => chooseAppearance(otherTheme()).then(nameTheme);
byId('exampleLinks').innerHTML = html`${examples.map(({ id, title }) => html`<a class="link" href="#${id}">${title}</a>`)}`.text;
byId('examples').innerHTML = html`${examples.map(
  ({ id, title, markup }) => html`<section id="${id}"><h2 class="heading">${title}</h2>${markup()}</section>`,
)}`.text;
for (const { start } of examples) await start?.();
