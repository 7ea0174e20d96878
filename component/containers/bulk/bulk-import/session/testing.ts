import { readCsvTable } from '../reading/csvColumns';
import type { ImportSession } from './importSession';
import { startImportSession } from './loadedFile';

/** A month at a bank: payments out and in, a foreign one, and one that can't be read. */
export const sampleStatement = `Date,Payee,Type,Amount,Balance,Notes
01/10/2026,TFL TRAVEL CHARGE,Card payment,-8.40,1204.10,
02/10/2026,PRET A MANGER,Card payment,-6.85,1197.25,Lunch
02/10/2026,TFL TRAVEL CHARGE,Card payment,-5.60,1191.65,
03/10/2026,PUREGYM LTD,Direct debit,-24.99,1166.66,
04/10/2026,VINTED,Transfer,18.00,1184.66,Coat
07/10/2026,SAINSBURYS S/MKT,Card payment,-22.74,1161.92,
07/10/2026,Sainsburys  s/mkt,Card payment,-22.74,1139.18,
09/10/2026,VINTED,Card payment,-11.50,1127.68,
13/10/2026,CAFE DE FLORE,Card payment,-€12.00,1117.20,Paris
28/10/2026,NORTHLINE PRESS,Transfer,"1,950.00",3067.20,October
`;

export function sampleSession(text = sampleStatement): ImportSession {
  return startImportSession('october.csv', readCsvTable(text));
}

/** The id of a column by its name. */
export function column(session: ImportSession, label: string): string {
  return session.headers.find((header) => header.label === label)!.id;
}
