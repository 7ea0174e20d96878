/*
 * Turns a method call into the bytes of a D-Bus message, and received bytes back into messages.
 * Incoming data goes first through takeMessage, which cuts off one whole message, and then through
 * readMessage; both find the body with bodyStart. The header is written and read by HEADER, the
 * body by the signature that travels among the header's fields. Numbers are taken as little-endian
 * throughout.
 */
import { readValues, writeValues, type Value, type Variant } from './values.ts';

export interface Call {
  destination: string;
  path: string;
  interface: string;
  member: string;
  signature?: string;
  values?: Value[];
}

export interface Message {
  /** The call that this one answers. */
  replySerial?: Value;
  errorName?: Value;
  signal?: Value;
  body: Value[];
}

const CALL = 1;
const SIGNAL = 4;
const [PATH, INTERFACE, MEMBER, ERROR_NAME, REPLY_SERIAL, DESTINATION, SIGNATURE] = [1, 2, 3, 4, 5, 6, 8];

/** Byte order, kind, flags, version; length of the body, serial; then the fields, which begin with their length. */
const HEADER = 'yyyyuua(yv)';
const LITTLE_ENDIAN = 'l'.charCodeAt(0);
/**
 * Four single bytes, two numbers and the length of the fields: 4 + 2 * 4 + 4 = 16.
 */
const FIXED_BYTES = 16;

const toEight = (length: number): number => Math.ceil(length / 8) * 8;

export function writeCall(serial: number, { signature = '', values = [], ...call }: Call): Buffer {
  const body = writeValues(signature, values);
  const fields: Value[] = [
    [PATH, { signature: 'o', value: call.path }],
    [INTERFACE, { signature: 's', value: call.interface }],
    [MEMBER, { signature: 's', value: call.member }],
    [DESTINATION, { signature: 's', value: call.destination }],
  ];
  if (signature) fields.push([SIGNATURE, { signature: 'g', value: signature }]);
  const header = writeValues(HEADER, [LITTLE_ENDIAN, CALL, 0, 1, body.length, serial, fields]);
  // The zeros up to the next multiple of eight belong to neither length: a header of 77 bytes gets
  // three of them.
  return Buffer.concat([header, Buffer.alloc(toEight(header.length) - header.length), body]);
}

/**
 * Byte 12 holds the length of the fields: with 61 bytes of them the header ends at 77 and the body
 * begins at 80.
 */
const bodyStart = (data: Buffer): number => toEight(FIXED_BYTES + data.readUInt32LE(12));

/** The first message, once all of it is there. */
export function takeMessage(data: Buffer): Buffer | null {
  // Both lengths lie within these bytes, so nothing can be said before they are there.
  if (data.length < FIXED_BYTES) return null;
  const length = bodyStart(data) + data.readUInt32LE(4);
  return data.length < length ? null : data.subarray(0, length);
}

export function readMessage(data: Buffer): Message {
  const [, kind, , , , , fields] = readValues(HEADER, data);
  const field = (code: number | undefined): Value | undefined => {
    // Fields are found by their code, since their order isn't fixed; one that is absent gives
    // undefined.
    const [, variant] = (fields as [number, Variant][]).find(([each]) => each === code) ?? [];
    return variant?.value;
  };
  return {
    replySerial: field(REPLY_SERIAL),
    errorName: field(ERROR_NAME),
    signal: kind === SIGNAL ? field(MEMBER) : undefined,
    body: readValues(String(field(SIGNATURE) ?? ''), data.subarray(bodyStart(data))),
  };
}
