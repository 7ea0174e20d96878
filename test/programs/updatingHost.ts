import { platform } from '../../src/main/platform/index.ts';
import { startLumeto } from '../../src/main/startup.ts';

/** The host of an installed build, on a system that has a feed, with a feed and a publisher of the test's own. */
const { publicKey, feed } = JSON.parse(process.env.LUMETO_TEST_UPDATES ?? '');
process.env.LUMETO_DEVTOOLS_PORT = '0';
void startLumeto(platform, process.argv, { system: 'win32', publicKey, locateServer: () => feed });
