/*
 * Builds the authorization header for a request to Amazon's services from its parts, without
 * sending anything. The request is written out in one fixed form and hashed, and that hash is
 * signed with a key derived from the secret, the day, the region and the service. The caller must
 * send exactly the method, path, query, headers and body that were signed, together with the
 * returned headers.
 */
import { createHash, createHmac } from "node:crypto";

export interface UnsignedRequest {
  readonly accessKey: string;
  readonly secretKey: string;
  readonly sessionToken?: string;
  readonly region: string;
  readonly service: string;
  readonly method: string;
  /** Already URL-encoded. */
  readonly path: string;
  /**
   * Without the question mark. It is signed as given, so it must already be encoded and sorted as
   * the signature's rules want.
   */
  readonly query?: string;
  /**
   * Must include host, which the signature requires and which isn't added here.
   */
  readonly headers: Readonly<Record<string, string>>;
  readonly body: string;
  readonly time: Date;
}

const ALGORITHM = "AWS4-HMAC-SHA256";

/**
 * Signs a request as Amazon's services want it (Signature Version 4).
 * @returns the headers to send beside those given
 */
export function signV4(request: UnsignedRequest): Record<string, string> {
  const { accessKey, secretKey, sessionToken, region, service, method, path, body } = request;
  // Drops dashes, colons and the fraction: 2015-08-30T12:36:00.500Z becomes 20150830T123600Z.
  const stamp = request.time.toISOString().replace(/[-:]|\.\d+/g, "");
  const date = stamp.slice(0, 8);
  // Signed and also returned, so that the service sees the very values that went into the
  // signature.
  const added = {
    "x-amz-date": stamp,
    ...(sessionToken && { "x-amz-security-token": sessionToken }),
  };
  // The service sorts and tidies the headers in the same way, so lower case, single spaces and
  // order by name are needed for a match.
  const headers = Object.entries({ ...request.headers, ...added })
    .map(([name, value]) => [name.toLowerCase(), value.trim().replace(/\s+/g, " ")] as const)
    .toSorted(([a], [b]) => (a < b ? -1 : 1));
  const names = headers.map(([name]) => name).join(";");
  const canonical = [
    method,
    // The service encodes the path that it got once more before it compares.
    path.replaceAll("%", "%25"),
    request.query ?? "",
    ...headers.map(([name, value]) => `${name}:${value}`),
    "",
    names,
    sha256(body),
  ].join("\n");
  const scope = `${date}/${region}/${service}/aws4_request`;
  const toSign = [ALGORITHM, stamp, scope, sha256(canonical)].join("\n");
  // Each result is the key for the next text: the secret signs the date, that signs the region,
  // then the service, then the closing word.
  const key = [date, region, service, "aws4_request"].reduce(hmac, Buffer.from(`AWS4${secretKey}`));
  const signature = hmac(key, toSign).toString("hex");
  const authorization = `${ALGORITHM} Credential=${accessKey}/${scope}, SignedHeaders=${names}, Signature=${signature}`;
  return { authorization, ...added };
}

const sha256 = (text: string) => createHash("sha256").update(text).digest("hex");

/**
 * Gives raw bytes, since the result is used as the next key; the signature itself is turned into
 * hex at the end.
 */
const hmac = (key: Buffer, text: string) => createHmac("sha256", key).update(text).digest();
