import { generateKeyPairSync, sign } from "node:crypto";
import { signedMessage } from "./update-signature.ts";

/** For tests: a publisher with a key of its own. */
export function trialPublisher() {
  const { publicKey, privateKey } = generateKeyPairSync("ed25519");
  return {
    publicKey: publicKey.export({ format: "der", type: "spki" }).subarray(-32).toString("base64"),
    sign: (fileName: string, sha512: string) =>
      sign(null, signedMessage(fileName, sha512), privateKey).toString("base64"),
  };
}
