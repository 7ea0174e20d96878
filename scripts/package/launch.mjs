/*
 * The static import is evaluated first; startBuild.mjs is loaded only once requireNode.mjs has
 * finished.
 */
import './requireNode.mjs';

void import('./startBuild.mjs');
