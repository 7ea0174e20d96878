const displays = (process.env.LUMETO_TEST_DISPLAYS ?? '').split(' ');

/** A screen that no other file uses meanwhile, made by `npm test`: 1600 by 1000, with a window manager. Otherwise ''. */
export const display = displays[Number(process.env.VITEST_POOL_ID) - 1] ?? '';
