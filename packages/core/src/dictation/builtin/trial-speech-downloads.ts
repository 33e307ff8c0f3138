/*
 * Builds a small set of downloads for tests, with a server that has them. The digests are worked
 * out once from the files at the start, while the server looks into the same files record for each
 * request. A test can therefore change or delete an entry afterwards and so have a wrong or
 * missing download.
 */
import { createHash } from "node:crypto";
import { readFileSync } from "node:fs";
import type { MediaServer } from "@velmora/testkit/media-server/media-server";
import { madeTarball } from "@velmora/testkit/model-server/made-tarball";
import { trialMediaServer } from "../../media/trial-media-server.ts";
import type { SpeechDownloads } from "./speech-downloads.ts";

/**
 * Names the script beside this module, its entry in the archive and the native module to load,
 * which have to agree.
 */
const NATIVE_MODULE = "scripted-runtime.cjs";

interface TrialDownloads {
  readonly downloads: SpeechDownloads;
  readonly server: MediaServer;
  /** What the server has, by name. */
  readonly files: Record<string, Buffer>;
  /** The names that were asked for since the last call. */
  asked(): string[];
}

/** For tests: a small speech model, and a server that has it. Its platform is "trial". */
export async function trialSpeechDownloads(
  tokens = "one two three",
  runtimeFiles: Parameters<typeof madeTarball>[0] = [],
): Promise<TrialDownloads> {
  const runtime = readFileSync(new URL(NATIVE_MODULE, import.meta.url), "utf8");
  const files: Record<string, Buffer> = {
    "runtime.tgz": madeTarball([[`package/${NATIVE_MODULE}`, runtime], ...runtimeFiles]),
    "encoder.int8.onnx": Buffer.alloc(100_000, "e"),
    "tokens.txt": Buffer.from(tokens),
  };
  const server = await trialMediaServer({
    answer: ({ url }) => {
      // "/tokens.txt" asks for "tokens.txt"; a name that isn't in the record gets a 404.
      const file = files[url.pathname.slice(1)];
      return file ? new Response(new Uint8Array(file)) : new Response("", { status: 404 });
    },
  });
  const digest = (name: string, algorithm: string, encoding: "hex" | "base64") =>
    createHash(algorithm)
      .update(files[name] ?? "")
      .digest(encoding);
  const modelFile = (name: string) => {
    return { name, bytes: files[name]?.length ?? 0, sha256: digest(name, "sha256", "hex") };
  };
  const integrity = `sha512-${digest("runtime.tgz", "sha512", "base64")}`;
  return {
    downloads: {
      runtime: {
        version: "1",
        nativeModule: NATIVE_MODULE,
        archives: { trial: { url: `${server.url}/runtime.tgz`, bytes: 1000, integrity } },
      },
      model: {
        id: "model",
        label: "Trial model",
        url: `${server.url}/`,
        files: [modelFile("encoder.int8.onnx"), modelFile("tokens.txt")],
      },
    },
    server,
    files,
    // splice(0) takes the entries out of the log, which is what makes each call start anew.
    asked: () => server.log.splice(0).map(({ url }) => url.pathname.slice(1)),
  };
}
