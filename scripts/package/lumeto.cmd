@start "" /b node "%~dp0launch.mjs" %*
