/*
 * Compares signV4 with known signatures: two example requests that differ in their method, and one
 * with a session token, an encoded path and a body that isn't plain ASCII. The time is fixed in
 * each, since the signature depends on it.
 */
import { expect, test } from "vitest";
import { signV4 } from "./sign-v4.ts";

const KEY = "wJalrXUtnFEMI/K7MDENG+bPxRfiCYEXAMPLEKEY";

/** From Amazon's own examples. */
test.each([
  ["GET", "5fa00fa31553b73ebf1942676e86291e8372ff2a2260956d9b8aae1d763fbf31"],
  ["POST", "5da7c1a2acd57cee7505fc6676e4e544621c30862966e37dddb68e92efbe5d6b"],
])("a %s is signed as Amazon's examples are", (method, signature) => {
  // The capital in Host, the spaces around its value and the half second in the time must all be
  // gone before signing, or the signature comes out different.
  const signed = signV4({
    accessKey: "AKIDEXAMPLE",
    secretKey: KEY,
    region: "us-east-1",
    service: "service",
    method,
    path: "/",
    headers: { Host: " example.amazonaws.com " },
    body: "",
    time: new Date("2015-08-30T12:36:00.500Z"),
  });
  const scope = "AKIDEXAMPLE/20150830/us-east-1/service/aws4_request";
  expect(signed).toEqual({
    authorization: `AWS4-HMAC-SHA256 Credential=${scope}, SignedHeaders=host;x-amz-date, Signature=${signature}`,
    "x-amz-date": "20150830T123600Z",
  });
});

// The %3A in the path is signed as %253A, and the é in the body makes the hash depend on UTF-8.
test("an encoded path and a session's token are signed too", () => {
  const signed = signV4({
    accessKey: "AK",
    secretKey: "SK",
    sessionToken: "TOK",
    region: "us-west-2",
    service: "bedrock",
    method: "POST",
    path: "/model/stability.sd3-5-large-v1%3A0/invoke",
    headers: {
      host: "bedrock-runtime.us-west-2.amazonaws.com",
      "content-type": "application/json",
    },
    body: '{"prompt":"é"}',
    time: new Date("2026-03-04T05:06:07Z"),
  });
  // As Amazon's own library signs it.
  const signature = "b04cabd243ef5309dbfa79a3ab9138453cdc78e7924aa8411c2affb8da4bd759";
  expect(signed.authorization).toContain(
    `SignedHeaders=content-type;host;x-amz-date;x-amz-security-token, Signature=${signature}`,
  );
});
