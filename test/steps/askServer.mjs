/**
 * Asks the server as another device of the same user would: the workspace doesn't notice.
 * Plain JavaScript, since the bench asks too.
 * @param {import('playwright-core').Page} page
 * @param {string} route such as 'GET /api/cards'
 * @param {object} [body]
 */
export async function askServer(page, route, body) {
  const [method, path] = route.split(' ');
  const request = { url: `https://api.lumeto.localhost${path}`, method, body: body && JSON.stringify(body) };
  const reply = await page.evaluate((options) => {
    const headers = { 'Content-Type': 'application/json', 'X-CSRF-Token': localStorage.getItem('csrfToken') ?? '' };
    return window.network.lumetoRequest({ ...options, headers });
  }, request);
  return JSON.parse(reply.body);
}
