import { generateKeyPairSync, randomBytes, sign, X509Certificate } from 'node:crypto';

const der = (tag: number, ...pieces: Buffer[]): Buffer => {
  const content = Buffer.concat(pieces);
  const { length } = content;
  const size = length < 128 ? [length] : length < 256 ? [0x81, length] : [0x82, length >> 8, length & 255];
  return Buffer.concat([Buffer.from([tag, ...size]), content]);
};
const sequence = (...pieces: Buffer[]) => der(0x30, ...pieces);
const utc = (year: number) => der(0x17, Buffer.from(`${String(year % 100).padStart(2, '0')}0101000000Z`));
const ECDSA_SHA256 = sequence(der(6, Buffer.from('2a8648ce3d040302', 'hex')));
const COMMON_NAME = der(6, Buffer.from('550403', 'hex'));

export interface Certificate {
  key: string;
  cert: string;
  /** The fingerprint, in the form that owners compare. */
  fp: string;
}

/** Returns a self-signed certificate. */
export function ownCertificate(name: string): Certificate {
  const { privateKey, publicKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' });
  const who = sequence(der(0x31, sequence(COMMON_NAME, der(12, Buffer.from(name)))));
  const about = sequence(
    der(0xa0, der(2, Buffer.from([2]))),
    der(2, Buffer.concat([Buffer.from([1]), randomBytes(8)])),
    ECDSA_SHA256,
    who,
    sequence(utc(2025), utc(2045)),
    who,
    publicKey.export({ type: 'spki', format: 'der' }),
  );
  const signature = Buffer.concat([Buffer.from([0]), sign('sha256', about, privateKey)]);
  const bytes = sequence(about, ECDSA_SHA256, der(3, signature));
  const cert = `-----BEGIN CERTIFICATE-----\n${bytes.toString('base64').replace(/.{64}/g, '$&\n')}\n-----END CERTIFICATE-----\n`;
  return {
    key: privateKey.export({ type: 'pkcs8', format: 'pem' }).toString(),
    cert,
    fp: new X509Certificate(cert).fingerprint256,
  };
}
