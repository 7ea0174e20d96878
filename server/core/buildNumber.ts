/** The build puts the time of its making here, so that it rises from one to the next. */
declare const BUILD_NUMBER: number | undefined;

export const buildNumber = typeof BUILD_NUMBER === 'undefined' ? 1 : BUILD_NUMBER;
