/*
 * Lists the runtime archives and model files to download, with their sizes and digests. The sizes
 * stand here, while the digests and the model's address come from the build's constants, and
 * archive() and modelFile() join the two by name. The installer asks isSupported() before it
 * downloads, and speechDownloadBytes() gives the total for its progress.
 */
import { SERVICES, SPEECH_DOWNLOADS_KNOWN_BY } from "@velmora/protocol/build";

/** What the built-in dictation is made of. None of it comes with the application. */
export interface SpeechDownloads {
  /** The program that runs the model, by platform. */
  readonly runtime: {
    /**
     * Part of the runtime's folder name and of the marker, so a new version is installed beside
     * the old one.
     */
    readonly version: string;
    /** The file that Node.js loads. */
    readonly nativeModule: string;
    readonly archives: Readonly<Record<string, RuntimeArchive>>;
  };
  readonly model: {
    /**
     * Also the name of the model's folder.
     */
    readonly id: string;
    readonly label: string;
    /** Each file's name is appended. */
    readonly url: string;
    readonly files: readonly ModelFile[];
  };
}

interface RuntimeArchive {
  readonly url: string;
  /** As progress is counted: what the archive holds. */
  readonly bytes: number;
  /** "sha512-" and the digest in Base64. */
  readonly integrity: string;
}

interface ModelFile {
  readonly name: string;
  readonly bytes: number;
  readonly sha256: string;
}

/**
 * Stands above SPEECH_DOWNLOADS because archive() reads it while that constant is being built.
 */
const SPEECH_RUNTIME_VERSION = "2.0.1";

export const SPEECH_DOWNLOADS: SpeechDownloads = {
  runtime: {
    version: SPEECH_RUNTIME_VERSION,
    nativeModule: "sherpa-onnx.node",
    archives: {
      "darwin-arm64": archive("darwin-arm64", 34_070_681),
      "darwin-x64": archive("darwin-x64", 37_658_229),
      "linux-x64": archive("linux-x64", 33_196_612),
      "linux-arm64": archive("linux-arm64", 40_205_239),
      "win32-x64": archive("win-x64", 23_161_917),
      "win32-arm64": archive("win-arm64", 23_297_089),
    },
  },
  model: {
    id: "nemotron-3.5-asr-streaming-0.6b-560ms-int8",
    label: "Nemotron 3.5 ASR",
    url: SPEECH_DOWNLOADS_KNOWN_BY.modelUrl,
    files: [
      modelFile("encoder.int8.onnx", 657_601_403),
      modelFile("decoder.int8.onnx", 14_978_075),
      modelFile("joiner.int8.onnx", 9_504_438),
      modelFile("tokens.txt", 131_440),
    ],
  },
};

export function speechPlatform(): string {
  return `${process.platform}-${process.arch}`;
}

/** Nothing is downloaded that can't be checked. */
export function isSupported({ runtime, model }: SpeechDownloads, platform: string): boolean {
  // One model file without a digest rules out the model on every platform.
  const isModelKnown = model.url !== "" && model.files.every(({ sha256 }) => sha256 !== "");
  return isModelKnown && !!runtime.archives[platform]?.integrity;
}

export function speechDownloadBytes({ runtime, model }: SpeechDownloads, platform: string): number {
  // For "linux-x64": 682,215,356 + 33,196,612 = 715,411,968. A platform without an archive adds
  // nothing.
  const files = model.files.reduce((sum, { bytes }) => sum + bytes, 0);
  return files + (runtime.archives[platform]?.bytes ?? 0);
}

type Build = keyof typeof SPEECH_DOWNLOADS_KNOWN_BY.runtimes;

function archive(build: Build, bytes: number): RuntimeArchive {
  // Windows builds are called "win-x64" here, though their platform is "win32-x64".
  const name = `sherpa-onnx-${build}`;
  const url = `${SERVICES.npm.api}/${name}/-/${name}-${SPEECH_RUNTIME_VERSION}.tgz`;
  return { url, bytes, integrity: SPEECH_DOWNLOADS_KNOWN_BY.runtimes[build] };
}

function modelFile(
  name: keyof typeof SPEECH_DOWNLOADS_KNOWN_BY.modelFiles,
  bytes: number,
): ModelFile {
  return { name, bytes, sha256: SPEECH_DOWNLOADS_KNOWN_BY.modelFiles[name] };
}
