import { initAppearance } from '#core/appearance/appearance';
import { startDiagnostics } from '#core/diagnostics/diagnosticsStore';
import { bootRenderer } from './boot/boot';

startDiagnostics();
void initAppearance();
void bootRenderer();
