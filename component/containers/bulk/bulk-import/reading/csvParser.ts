/** Splits a file into rows of cells as they stand: quotes may hold delimiters, line ends and doubled quotes. */
export class CsvParser {
  parseRows(text = '', delimiter = ','): string[][] {
    const separator = delimiter.charCodeAt(0) || COMMA;
    const rows: string[][] = [];
    let row: string[] = [];
    let cell = '';
    let isQuoted = false;
    let start = 0;
    const endCell = (end: number) => {
      row.push(cell + text.slice(start, end));
      cell = '';
    };

    for (let at = 0; at < text.length; at += 1) {
      const code = text.charCodeAt(at);
      if (isQuoted) {
        // A long quoted text is passed in one step.
        at = text.indexOf('"', at);
        if (at < 0) break;
        cell += text.slice(start, at);
        if (text.charCodeAt(at + 1) === QUOTE) {
          cell += '"';
          at += 1;
        } else {
          isQuoted = false;
        }
        start = at + 1;
      } else if (code === QUOTE) {
        const before = cell + text.slice(start, at);
        if (before.trim() && !isClosedOnLine(text, at)) continue;
        cell = before;
        isQuoted = true;
        start = at + 1;
      } else if (code === separator) {
        endCell(at);
        start = at + 1;
      } else if (code === LINE_FEED || code === CARRIAGE_RETURN) {
        endCell(at);
        rows.push(row);
        row = [];
        if (code === CARRIAGE_RETURN && text.charCodeAt(at + 1) === LINE_FEED) at += 1;
        start = at + 1;
      }
    }

    if (row.length || cell || start < text.length) {
      endCell(text.length);
      rows.push(row);
    }
    return rows;
  }
}

/** An inch sign in a name, `5" tube`, must not swallow the rows below. */
function isClosedOnLine(text: string, at: number): boolean {
  restOfQuote.lastIndex = at + 1;
  return restOfQuote.test(text);
}

const restOfQuote = /[^"\r\n]*"/y;
const QUOTE = 34;
const COMMA = 44;
const LINE_FEED = 10;
const CARRIAGE_RETURN = 13;
