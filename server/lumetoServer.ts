import { authenticate } from './accounts/sessions';
import { buildApp, type App, type AppOptions } from './core/app';
import { fields } from './fields';

/** The whole server; it does not listen yet. */
export function openLumetoServer(options: Omit<AppOptions, 'fields' | 'authenticate'>): App {
  return buildApp({ ...options, fields, authenticate });
}
