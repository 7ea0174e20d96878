import { X509Certificate, createHash, createPrivateKey, webcrypto } from 'node:crypto';

export interface KeyPair {
  /** PEM, PKCS #8. */
  key: string;
  /** PEM, signed by that key itself. */
  certificate: string;
}

/** Whatever the computer's clock says: only this one certificate is trusted anyway. */
const VALIDITY = { notBefore: new Date('1970-01-01T00:00:00Z'), notAfter: new Date('9999-12-31T23:59:59Z') };
const ALGORITHM = { name: 'ECDSA', namedCurve: 'P-256', hash: 'SHA-256' };

/** A key of its own for a server on this computer, with a certificate for these host names. */
export async function createKeyPair(hosts: readonly string[]): Promise<KeyPair> {
  await import('reflect-metadata');
  const { PemConverter, SubjectAlternativeNameExtension, X509CertificateGenerator } = await import('@peculiar/x509');
  const keys = (await webcrypto.subtle.generateKey(ALGORITHM, true, ['sign', 'verify'])) as webcrypto.CryptoKeyPair;
  const certificate = await X509CertificateGenerator.createSelfSigned(
    {
      name: `CN=${hosts[0]}`,
      ...VALIDITY,
      keys,
      signingAlgorithm: ALGORITHM,
      extensions: [new SubjectAlternativeNameExtension(hosts.map((value) => ({ type: 'dns' as const, value })))],
    },
    webcrypto as Parameters<typeof X509CertificateGenerator.createSelfSigned>[1],
  );
  const key = await webcrypto.subtle.exportKey('pkcs8', keys.privateKey);
  return { key: PemConverter.encode(key, 'PRIVATE KEY'), certificate: certificate.toString('pem') };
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
