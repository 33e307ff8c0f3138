/** What a runner (the program that serves one folder) and its client agree on. */
// The whole module as one name, unlike elsewhere: the runner's bundle then holds only the
// parts of the library that it uses, and starts sooner for it.
import * as z from "zod";

export const RUNNER_PROTOCOL_VERSION = 1;

/** The codes of the errors that a runner answers with. */
export const RunnerErrorCode = {
  ParseError: -32700,
  InvalidRequest: -32600,
  MethodNotFound: -32601,
  InvalidParams: -32602,
  Internal: -32603,
  /** A call before `initialize`. */
  NotInitialized: -32002,
  /** A file-system failure; `data.code` is its name, such as "ENOENT". */
  IO: -32000,
  PathOutsideWorkspace: -32010,
  /** `fs.write` over another content than expected; `data.actualSha256` is null without a file. */
  Conflict: -32011,
  /** An id of a shell, command or terminal that this runner doesn't know. */
  ShellRestarted: -32012,
  VersionMismatch: -32020,
  Cancelled: -32800,
} as const;

/** The file name of the runner's build for a system and a processor, as Node.js names them. */
export function runnerBinaryName(platform: string, arch: string): string {
  const system = platform === "win32" ? "windows" : platform;
  const processor = arch === "x64" ? "amd64" : arch;
  return `velmora-runner-${system}-${processor}${platform === "win32" ? ".exe" : ""}`;
}

/** The instruction files that `fs.readAncestors` may read, even above the runner's roots. */
export const RUNNER_ANCESTOR_NAMES = [
  "CLAUDE.md",
  ".claude/CLAUDE.md",
  "AGENTS.md",
  "VELMORA.md",
  "CLAUDE.local.md",
] as const;

const path = z.string();
const count = z.int().min(0);
const nothing = z.object({});
const folderOnly = z.object({ cwd: z.optional(z.string()) });
const terminalSize = { cols: z.int().min(1).max(10_000), rows: z.int().min(1).max(10_000) };
const milliseconds = z.number().min(0);

/** Each method with its parameters and the answer's fields. */
export const runnerMethods = {
  initialize: {
    params: z.object({
      protocolVersion: z.int(),
      client: z.optional(z.object({ name: z.string(), version: z.string() })),
    }),
    result: z.object({
      roots: z.array(z.string()),
      home: z.string(),
      os: z.string(),
      shell: z.string(),
      pathSep: z.string(),
    }),
  },
  shutdown: { params: nothing, result: nothing },
  "sys.ping": { params: nothing, result: nothing },
  "sys.addRoot": { params: z.object({ path }), result: nothing },
  "fs.read": {
    params: z.object({
      path,
      encoding: z.optional(z.enum(["utf8", "base64"])),
      /** The first line, counted from 0; only for text. */
      offset: z.optional(count),
      /** Lines of text, or bytes for base64. */
      limit: z.optional(count),
      /** A larger file is refused without being read. */
      maxBytes: z.optional(count),
    }),
    result: z.object({
      content: z.string(),
      binary: z.boolean(),
      truncated: z.boolean(),
      size: count,
      totalLines: count,
      sha256: z.string(),
    }),
  },
  "fs.write": {
    params: z.object({
      path,
      content: z.string(),
      encoding: z.optional(z.enum(["utf8", "base64"])),
      mkdirp: z.optional(z.boolean()),
      /** The hash that the file must have now; the empty text: there must be no file yet. */
      expectSha256: z.optional(z.string()),
    }),
    result: z.object({ created: z.boolean() }),
  },
  "fs.stat": {
    params: z.object({ path }),
    result: z.object({ type: z.enum(["file", "dir", "other"]), size: count, path }),
  },
  "fs.list": {
    params: z.object({
      path,
      depth: z.optional(z.int().min(1)),
      respectGitignore: z.optional(z.boolean()),
    }),
    result: z.object({
      entries: z.array(
        z.object({
          name: z.string(),
          path,
          type: z.enum(["file", "dir", "symlink"]),
          size: count,
        }),
      ),
      truncated: z.boolean(),
    }),
  },
  "fs.mkdir": {
    params: z.object({ path, recursive: z.optional(z.boolean()) }),
    result: nothing,
  },
  "fs.remove": { params: z.object({ path }), result: nothing },
  "fs.glob": {
    params: z.object({ pattern: z.string(), cwd: z.optional(path), limit: z.optional(count) }),
    result: z.object({ files: z.array(path), truncated: z.boolean() }),
  },
  "fs.grep": {
    params: z.object({
      pattern: z.string(),
      path: z.optional(path),
      /** Several patterns between blanks; one that begins with "!" excludes. */
      glob: z.optional(z.string()),
      type: z.optional(z.string()),
      outputMode: z.optional(z.enum(["files", "content", "count"])),
      caseInsensitive: z.optional(z.boolean()),
      lineNumbers: z.optional(z.boolean()),
      before: z.optional(count),
      after: z.optional(count),
      multiline: z.optional(z.boolean()),
      /** Lines or entries at most; 0 for no limit. */
      headLimit: z.optional(count),
    }),
    result: z.object({
      files: z.optional(z.array(path)),
      lines: z.optional(z.array(z.string())),
      counts: z.optional(z.array(z.object({ path, count }))),
      numFiles: count,
      numMatches: count,
      truncated: z.boolean(),
    }),
  },
  "fs.readAncestors": {
    params: z.object({ from: path, names: z.array(z.enum(RUNNER_ANCESTOR_NAMES)) }),
    result: z.object({ files: z.array(z.object({ path, content: z.string() })) }),
  },
  "proc.exec": {
    params: z.object({
      argv: z.tuple([z.string().min(1)], z.string()),
      cwd: z.optional(path),
      timeoutMs: z.optional(milliseconds),
      env: z.optional(z.record(z.string(), z.string())),
      stdin: z.optional(z.string()),
    }),
    result: z.object({
      exitCode: z.nullable(z.int()),
      stdout: z.string(),
      stderr: z.string(),
      timedOut: z.boolean(),
    }),
  },
  "shell.open": { params: folderOnly, result: z.object({ shellId: z.string() }) },
  "shell.exec": {
    params: z.object({
      shellId: z.string(),
      command: z.string(),
      timeoutMs: z.optional(milliseconds),
      execId: z.optional(z.string().min(1)),
      background: z.optional(z.boolean()),
    }),
    /** In the background only the command's id, for `shell.read` and `shell.kill`. */
    result: z.union([
      z.object({
        output: z.string(),
        truncated: z.boolean(),
        exitCode: z.nullable(z.int()),
        timedOut: z.boolean(),
        /** The command was killed, but hasn't gone yet. */
        stillRunning: z.boolean(),
        cwd: path,
      }),
      z.object({ execId: z.string() }),
    ]),
  },
  "shell.read": {
    params: z.object({ execId: z.string(), sinceOffset: z.optional(count) }),
    result: z.object({
      output: z.string(),
      offset: count,
      truncated: z.boolean(),
      running: z.boolean(),
      exitCode: z.nullable(z.int()),
    }),
  },
  "shell.kill": {
    params: z.object({ execId: z.string() }),
    result: z.object({ killed: z.boolean() }),
  },
  "pty.open": {
    params: z.object({ cwd: z.optional(path), ...terminalSize }),
    result: z.object({ ptyId: z.string() }),
  },
  "pty.write": { params: z.object({ ptyId: z.string(), data: z.string() }), result: nothing },
  "pty.resize": { params: z.object({ ptyId: z.string(), ...terminalSize }), result: nothing },
  "pty.close": { params: z.object({ ptyId: z.string() }), result: nothing },
} as const;

export type RunnerMethod = keyof typeof runnerMethods;
export type RunnerParams<Method extends RunnerMethod> = z.infer<
  (typeof runnerMethods)[Method]["params"]
>;
export type RunnerResult<Method extends RunnerMethod> = z.infer<
  (typeof runnerMethods)[Method]["result"]
>;

/** The notifications that a runner sends. */
export interface RunnerEvents {
  /** Output of a foreground command, as it comes. */
  readonly "shell.output": { readonly execId: string; readonly chunk: string };
  /** Terminal output: the raw bytes in base64, which may end within a character. */
  readonly "pty.data": { readonly ptyId: string; readonly b64: string };
  readonly "pty.exit": { readonly ptyId: string; readonly code: number | null };
}
