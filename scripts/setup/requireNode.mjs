// An older Node can't even read most files. So this one and whoever imports it do without all that is new, and without Node's own modules.
const OLDEST_NODE = 20;

if (Number(process.versions.node.split('.')[0]) < OLDEST_NODE) {
  console.error(`Lumeto needs Node ${OLDEST_NODE} or newer; this is ${process.version}.`);
  process.exit(1);
}
