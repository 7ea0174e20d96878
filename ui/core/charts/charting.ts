type Drawing = typeof import('./drawing');

let loading: Promise<Drawing> | undefined;

/**
 * The charting library comes with the first chart, not with the page. Whoever is about to
 * show a chart calls this while its data is still on the way.
 */
export function loadCharting(): Promise<Drawing> {
  loading ??= import('./drawing').catch((failure: unknown) => {
    loading = undefined;
    throw failure;
  });
  return loading;
}
