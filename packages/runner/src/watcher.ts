import { spawn } from "node:child_process";

export interface Watcher {
  started(session: number): void;
  ended(session: number): void;
}

/**
 * Reads which sessions are open and kills them at the end of its input, which comes however the
 * runner ended, with whatever else has its first argument in the environment. Signals for
 * everybody, such as a closing terminal's, must not end it first.
 */
const SCRIPT = `
trap '' HUP INT QUIT TERM
mark=$1
sessions=' '
while read -r change session; do
  case $change in
    started) sessions="$sessions$session " ;;
    ended) sessions="\${sessions%% $session *} \${sessions#* $session }" ;;
  esac
done
marked=$(grep -ls "$mark" /proc/[0-9]*/environ)
for stat in /proc/[0-9]*/stat; do
  { read -r line < "$stat"; } 2>/dev/null || continue
  set -- \${line##*) }
  case "$sessions $marked" in *" $4 "* | *"\${stat%stat}environ"*) kill -9 "-$3" ;; esac
done
for session in $sessions; do kill -9 "-$session"; done
`;

/** Starts a small process that ends what the runner started should the runner itself be killed. */
export function startWatcher(mark: string): Watcher {
  const child = spawn("/bin/sh", ["-c", SCRIPT, "watcher", mark], {
    cwd: "/",
    // When this runner was itself started by a command of another, that one's mark must not get the
    // watcher killed together with its runner.
    env: {},
    detached: true,
    stdio: ["pipe", "ignore", "ignore"],
  });
  child.on("error", (error) => console.error(`No watcher for started processes: ${error.message}`));
  child.stdin.on("error", () => {});
  return {
    started: (session) => child.stdin.write(`started ${session}\n`),
    ended: (session) => child.stdin.write(`ended ${session}\n`),
  };
}
