import { describe, expect, test } from 'vitest';
import { createNativeSanitiser, createPurifier, sanitiseHtml } from './sanitise';

/** Which of them the page uses depends on the browser. */
describe.each([
  { name: 'browser', sanitise: createNativeSanitiser()! },
  { name: 'library', sanitise: createPurifier() },
])('the sanitiser of the $name', ({ sanitise }) => {
  const clean = (markup: string) => {
    const template = document.createElement('template');
    template.content.append(sanitise(markup));
    return template.innerHTML;
  };

  test.each([
    ['scripts and frames with all they contain', 'a<script>b</script><iframe>c</iframe><object><i>d</i></object><embed>', 'a'],
    ['elements that reach beyond their place', '<link rel="stylesheet" href="x"><meta name="x"><base href="x">', ''],
    ['handlers and documents in attributes', '<img src="x" onload="y"><b onclick="y" srcdoc="z">b</b>', '<img src="x"><b>b</b>'],
    ['script addresses in any case', '<a href="jAvaScript:x">a</a><img src="javascript:x">', '<a>a</a><img>'],
    ['script addresses with blanks', '<a href=" javascript:x">a</a><a href="java\tscr\nipt:x">b</a>', '<a>a</a><a>b</a>'],
    ['script addresses of forms', '<form action="javascript:x"><b formaction="javascript:x"></b></form>', '<form><b></b></form>'],
    ['animations that write an address', '<svg><a><set attributeName="href" to="javascript:x"></set></a></svg>', '<svg><a></a></svg>'],
    ['what hides in a template', '<template><b onclick="x">a</b></template>', '<template><b>a</b></template>'],
  ])('removes %s', (_what, markup, rest) => {
    expect(clean(markup)).toBe(rest);
  });

  test.each([
    '<form id="forms" name="cookie"><input id="submit" name="action" list="names" autocomplete="off"></form>',
    '<p data-only_for_interface="BUDGETS" data-name=" a  b " style="--legend-colour: red" aria-expanded="false" inert="">a</p>',
    '<details open=""><summary>a</summary><time datetime="2026-01-01">b</time></details>',
    '<custom-select value="a" options="spend:a" data-detail="x"><option value="a" selected="">A</option></custom-select>',
    '<svg viewBox="0 0 24 24" stroke-width="1.8"><path d="M0 0h24"></path></svg>',
    '<a href="https://lumeto.localhost/a?b=c">a</a><a href="mailto:a@b.c">b</a><img src="data:image/png;base64,AA==">',
    '<tr><td>a cell outside its table</td></tr>',
    'a text, <i>partly</i> markup',
  ])('keeps %s', (markup) => {
    expect(clean(markup)).toBe(markup);
  });

  test('keeps arrows in a title', () => {
    const title = 'Current --> savings';
    expect(sanitise(`<p title="${title}">a</p>`).querySelector('p')?.title).toBe(title);
  });
});

test('nothing of nothing', () => {
  expect(sanitiseHtml(null)).toBe('');
});
