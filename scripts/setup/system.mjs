import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';

export function isOnPath(program) {
  return (process.env.PATH ?? '').split(delimiter).some((folder) => folder && existsSync(join(folder, program)));
}

export const canInstallPackages = process.platform === 'linux' && process.getuid?.() === 0 && isOnPath('apt-get');

/** Installs packages of the system where that is possible; the caller looks whether it helped. */
export function installPackages(...packages) {
  if (!canInstallPackages) return;
  console.log(`Installing ${packages.join(' and ')} …`);
  const apt = (...values) =>
    spawnSync('apt-get', ['-qq', ...values], {
      stdio: ['ignore', 'ignore', 'inherit'],
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    });
  apt('update');
  apt('install', '--yes', '--no-install-recommends', ...packages);
}
