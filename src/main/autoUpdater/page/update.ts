/**
 * Keeps the page's theme in step with the system's colour scheme, and writes each status it hears
 * into the status line.
 */
const statusLine = document.getElementById('status');
const light = matchMedia('(prefers-color-scheme: light)');

const showTheme = (): void => {
  document.documentElement.dataset.theme = light.matches ? 'light' : 'dark';
};

showTheme();
light.addEventListener('change', showTheme);
window.updater?.onStatus((text) => {
  if (statusLine) statusLine.textContent = text;
});
