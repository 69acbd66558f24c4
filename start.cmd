@echo off
rem Opens the modeller by a double-click.
where node >nul 2>nul
if errorlevel 1 (
  echo The modeller needs Node.js 20 or newer. Install it from https://nodejs.org and start again.
  pause
  exit /b 1
)
if not exist "%~dp0scripts\start.mjs" (
  echo Unpack the whole folder first, then start the modeller in it.
  pause
  exit /b 1
)
node "%~dp0scripts\start.mjs" --leave-terminal %*
if errorlevel 1 pause
