/**
 * Windows hides or minimises not only the console of a program that is started so, but also the first window it opens:
 * that is one nobody looks for. Later ones belong to it, and come before all others.
 */
const FIRST_WINDOW = `
Add-Type -AssemblyName System.Windows.Forms
$front = New-Object System.Windows.Forms.Form -Property @{ TopMost = $true; ShowInTaskbar = $false; Opacity = 0 }
$front.Show()
$front.Hide()
`;

/** A command that runs a script with windows. What it is told it reads from its environment, so that nothing is ever pasted into its text. */
export function windowScript(script: string): [program: string, ...values: string[]] {
  const encoded = Buffer.from(FIRST_WINDOW + script, 'utf16le').toString('base64');
  return ['powershell.exe', '-NoProfile', '-NonInteractive', '-STA', '-EncodedCommand', encoded];
}
