import { chmod, mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { SshAnswers } from "@velmora/protocol/device-start";

const QUESTION_END = "--VELMORA--\n";

/**
 * ssh runs it with each question as its argument. It writes the question down, never the answer. A
 * key whose passphrase nobody was asked for is declined, so that ssh goes on to the next way in.
 */
const SCRIPT = `#!/bin/sh
printf '%s\\n%s\\n' "$1" '--VELMORA--' >> "$VELMORA_ASKPASS_LOG"
case "$1" in
  *"continue connecting"*)
    case "$VELMORA_ASKPASS_TRUST $1" in
      1*"$VELMORA_ASKPASS_FINGERPRINT"*) echo yes; exit 0 ;;
    esac
    echo no
    exit 1
    ;;
  "Enter passphrase for key"*)
    [ "$VELMORA_ASKPASS_PASSPHRASE" = 1 ] || exit 1
    ;;
esac
case "$VELMORA_ASKPASS_HOSTS $1" in
  "1 ("*") "* | "1 "*"'s password"*)
    at=0
    while eval "host=\\$VELMORA_ASKPASS_HOST_$at"; [ -n "$host" ]; do
      case "$1" in
        "($host) "* | "("*"@$host) "* | "$host's password"* | *"@$host's password"*)
          eval "printf '%s\\\\n' \\"\\$VELMORA_ASKPASS_PASSWORD_$at\\""
          exit 0
          ;;
      esac
      at=$((at + 1))
    done
    exit 1
    ;;
esac
[ -n "$VELMORA_ASKPASS_PASSWORD" ] || exit 1
printf '%s\\n' "$VELMORA_ASKPASS_PASSWORD"
`;

/** Null where ssh can't use it or it can't be written; ssh then asks nothing. */
export async function writeAskpass(folder: string): Promise<string | null> {
  if (process.platform === "win32") return null;
  const path = join(folder, "askpass.sh");
  try {
    await mkdir(folder, { recursive: true, mode: 0o700 });
    await writeFile(path, SCRIPT, { mode: 0o700 });
    // An older file keeps the mode that it had.
    await chmod(path, 0o700);
    return path;
  } catch {
    return null;
  }
}

/** Has ssh ask the script, and the script know the answers. */
export function askpassEnv(
  script: string,
  logPath: string,
  { trust, fingerprint = "", password = "", hosts, passphrase = false }: SshAnswers,
): Record<string, string> {
  return {
    SSH_ASKPASS: script,
    SSH_ASKPASS_REQUIRE: "force",
    // Without a display, older versions of ssh never ask a script.
    DISPLAY: process.env.DISPLAY || ":0",
    VELMORA_ASKPASS_LOG: logPath,
    VELMORA_ASKPASS_TRUST: trust ? "1" : "0",
    VELMORA_ASKPASS_FINGERPRINT: fingerprint,
    VELMORA_ASKPASS_PASSWORD: password,
    VELMORA_ASKPASS_PASSPHRASE: passphrase ? "1" : "0",
    VELMORA_ASKPASS_HOSTS: hosts ? "1" : "0",
    ...Object.fromEntries(
      hosts?.flatMap(({ host, password }, at) => [
        [`VELMORA_ASKPASS_HOST_${at}`, host],
        [`VELMORA_ASKPASS_PASSWORD_${at}`, password],
      ]) ?? [],
    ),
  };
}

/** The questions in the script's log, the first ones first. */
export const questionsIn = (log: string): string[] =>
  log
    .split(QUESTION_END)
    .map((question) => question.trim())
    .filter(Boolean);
