import './setup/requireNode.mjs';

void import('./start/run.mjs');
