// Alone, as an older Node can't even read the files behind it.
const OLDEST_NODE = 20;

if (Number(process.versions.node.split('.')[0]) < OLDEST_NODE) {
  console.error(`Lumeto needs Node ${OLDEST_NODE} or newer; this is ${process.version}.`);
  process.exit(1);
}
void import('./start/run.mjs');
