import { generateKeyPairSync, randomBytes, sign, X509Certificate } from 'node:crypto';
import { DAY_MS } from '@qor/core/dates';

// Node reads X.509 certificates but makes none, so the few DER elements of one (RFC 5280) are written here.
const INTEGER = 0x02;
const BIT_STRING = 0x03;
const OBJECT_IDENTIFIER = 0x06;
const UTF8_STRING = 0x0c;
const UTC_TIME = 0x17;
const SEQUENCE = 0x30;
const SET = 0x31;
const EXPLICIT_0 = 0xa0;

/** 1.2.840.10045.4.3.2 */
const ECDSA_WITH_SHA256 = Buffer.from('2a8648ce3d040302', 'hex');
/** 2.5.4.3 */
const COMMON_NAME = Buffer.from('550403', 'hex');
/** The last moment that a UTCTime can name. */
const NOT_AFTER = Date.UTC(2049, 11, 31, 23, 59, 59);

/** Both in PEM form, the key as PKCS #8. */
export interface Credentials {
  key: string;
  cert: string;
}

/** A new P-256 key with a certificate that it signed itself. */
export function createIdentity(now: number, serial: Buffer = randomBytes(16)): Credentials {
  const { privateKey, publicKey } = generateKeyPairSync('ec', { namedCurve: 'prime256v1' });
  const algorithm = der(SEQUENCE, der(OBJECT_IDENTIFIER, ECDSA_WITH_SHA256));
  const commonName = der(
    SEQUENCE,
    der(OBJECT_IDENTIFIER, COMMON_NAME),
    der(UTF8_STRING, Buffer.from('QOR device')),
  );
  const name = der(SEQUENCE, der(SET, commonName));
  const tbsCertificate = der(
    SEQUENCE,
    der(EXPLICIT_0, positiveInteger(Buffer.of(2))),
    positiveInteger(serial),
    algorithm,
    name,
    der(SEQUENCE, utcTime(now - DAY_MS), utcTime(NOT_AFTER)),
    name,
    publicKey.export({ type: 'spki', format: 'der' }),
  );
  const signature = der(BIT_STRING, Buffer.of(0), sign('sha256', tbsCertificate, privateKey));
  return {
    key: privateKey.export({ type: 'pkcs8', format: 'pem' }) as string,
    cert: new X509Certificate(der(SEQUENCE, tbsCertificate, algorithm, signature)).toString(),
  };
}

/** The device id, from a certificate in PEM form or from its SHA-256 fingerprint as TLS reports it. */
export function fingerprintOf(source: string): string {
  const fingerprint = source.includes('BEGIN') ? new X509Certificate(source).fingerprint256 : source;
  return fingerprint.replaceAll(':', '').toLowerCase();
}

/** No element of this certificate reaches 65,536 bytes. */
function der(tag: number, ...contents: Buffer[]): Buffer {
  const content = Buffer.concat(contents);
  const { length } = content;
  const longForm = length < 0x100 ? [0x81, length] : [0x82, length >> 8, length & 0xff];
  return Buffer.concat([Buffer.of(tag, ...(length < 0x80 ? [length] : longForm)), content]);
}

/** A zero byte leads only where the next one would read as a minus sign. */
function positiveInteger(magnitude: Buffer): Buffer {
  let bytes = Buffer.concat([Buffer.of(0), magnitude]);
  while (bytes.length > 1 && bytes[0] === 0 && bytes[1]! < 0x80) bytes = bytes.subarray(1);
  return der(INTEGER, bytes);
}

/** YYMMDDhhmmssZ */
function utcTime(time: number): Buffer {
  const digits = new Date(time).toISOString().replace(/\D/g, '');
  return der(UTC_TIME, Buffer.from(`${digits.slice(2, 14)}Z`));
}
