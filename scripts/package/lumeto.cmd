@node -e "require('child_process').spawn(process.execPath, process.argv.slice(1), { detached: true, stdio: 'ignore', windowsHide: true }).unref()" "%~dp0launch.mjs" %* || pause
