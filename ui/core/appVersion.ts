/*
 * Takes the version from package.json and puts a v before it.
 */
import { version } from '../../package.json';

export const appVersion = `v${version}`;
