import type { FetcherOptions } from './apiClient';
import { Endpoints } from './endpoints';

/** One request of the data service: its address, and the options it is sent with. */
export interface ServiceRequest extends FetcherOptions {
  url: string;
  method: 'GET' | 'POST';
}

const headers = { 'Content-Type': 'application/json' };

/** Parameters are left out while undefined. */
export function getRequest(path: string, parameters: Record<string, string | undefined> = {}): ServiceRequest {
  const given = Object.entries(parameters).filter((entry): entry is [string, string] => entry[1] !== undefined);
  const query = new URLSearchParams(given).toString();
  return { url: Endpoints.URL(query ? `${path}?${query}` : path), method: 'GET', headers };
}

export function postRequest(path: string, body?: unknown): ServiceRequest {
  return { url: Endpoints.URL(path), method: 'POST', headers, body: JSON.stringify(body) };
}
