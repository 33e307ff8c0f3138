import { randomUUID } from "node:crypto";

export type FormField =
  | { readonly name: string; readonly value: string }
  | {
      readonly name: string;
      readonly filename: string;
      readonly mime: string;
      readonly bytes: Uint8Array;
    };

export interface FormBody {
  readonly body: Uint8Array<ArrayBuffer>;
  readonly contentType: string;
}

/** A form with files as one array of bytes, which a request can send again after a redirect. */
export function multipart(fields: readonly FormField[]): FormBody {
  const boundary = `----velmora${randomUUID().replaceAll("-", "")}`;
  const pieces = fields.flatMap((field) => {
    const start = `--${boundary}\r\nContent-Disposition: form-data; name=${quoted(field.name)}`;
    if ("value" in field) return [Buffer.from(`${start}\r\n\r\n${field.value}\r\n`)];
    const file = `; filename=${quoted(field.filename)}\r\nContent-Type: ${field.mime}\r\n\r\n`;
    return [Buffer.from(start + file), field.bytes, Buffer.from("\r\n")];
  });
  return {
    body: Buffer.concat([...pieces, Buffer.from(`--${boundary}--\r\n`)]),
    contentType: `multipart/form-data; boundary=${boundary}`,
  };
}

/** Such a character would end the header early. */
const quoted = (name: string) => `"${name.replace(/["\r\n]/g, "_")}"`;
