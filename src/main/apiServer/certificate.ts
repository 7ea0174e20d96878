import { X509Certificate, createHash, createPrivateKey, generateKeyPair, randomBytes, sign } from 'node:crypto';
import { promisify } from 'node:util';

export interface KeyPair {
  /** PEM, PKCS #8. */
  key: string;
  /** PEM, signed by that key itself. */
  certificate: string;
}

/** A value as certificates are written in: its kind, its length, then itself. */
function value(kind: number, ...parts: Buffer[]): Buffer {
  const content = Buffer.concat(parts);
  const { length } = content;
  // In as few bytes as possible: browsers insist on it.
  const told = length < 128 ? [length] : length < 256 ? [0x81, length] : [0x82, length >> 8, length & 255];
  return Buffer.concat([Buffer.from([kind, ...told]), content]);
}

const list = (...parts: Buffer[]): Buffer => value(0x30, ...parts);
const text = (kind: number, content: string): Buffer => value(kind, Buffer.from(content));
const VERSION_3 = value(0xa0, value(0x02, Buffer.from([2])));
const ECDSA_WITH_SHA256 = list(value(0x06, Buffer.from('2a8648ce3d040302', 'hex')));
const COMMON_NAME = value(0x06, Buffer.from('550403', 'hex'));
const HOST_NAMES = value(0x06, Buffer.from('551d11', 'hex'));
/** From 1970 to 9999, whatever the computer's clock says: only this one certificate is trusted anyway. */
const VALIDITY = list(text(0x17, '700101000000Z'), text(0x18, '99991231235959Z'));

/** A key of its own for a server on this computer, with a certificate for these host names. */
export async function createKeyPair(hosts: readonly string[]): Promise<KeyPair> {
  const { publicKey, privateKey } = await promisify(generateKeyPair)('ec', { namedCurve: 'P-256' });
  const name = list(value(0x31, list(COMMON_NAME, text(0x0c, hosts[0] ?? ''))));
  const names = list(HOST_NAMES, value(0x04, list(...hosts.map((host) => text(0x82, host)))));
  const number = value(0x02, Buffer.from([1]), randomBytes(15));
  const key = publicKey.export({ type: 'spki', format: 'der' });
  const content = list(VERSION_3, number, ECDSA_WITH_SHA256, name, VALIDITY, name, key, value(0xa3, list(names)));
  const signature = value(0x03, Buffer.from([0]), sign('sha256', content, privateKey));
  const certificate = new X509Certificate(list(content, ECDSA_WITH_SHA256, signature));
  return { key: privateKey.export({ type: 'pkcs8', format: 'pem' }) as string, certificate: certificate.toString() };
}

/** Names a key the way browsers pin one: SHA-256 of the public key, in base64. */
export function keyFingerprint(certificate: string): string {
  const publicKey = new X509Certificate(certificate).publicKey.export({ type: 'spki', format: 'der' });
  return createHash('sha256').update(publicKey).digest('base64');
}

/** Whether the two belong together, are valid today and cover these hosts. Throws for what is no certificate. */
export function isUsable({ key, certificate }: KeyPair, hosts: readonly string[]): boolean {
  const parsed = new X509Certificate(certificate);
  const isValid = Date.parse(parsed.validFrom) <= Date.now() && Date.now() < Date.parse(parsed.validTo);
  return isValid && parsed.checkPrivateKey(createPrivateKey(key)) && hosts.every((host) => parsed.checkHost(host) !== undefined);
}
