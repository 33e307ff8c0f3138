import { spawn } from "node:child_process";

export interface Watcher {
  started(session: number): void;
  ended(session: number): void;
}

/**
 * Reads which sessions are open and kills them at the end of its input, which comes however the
 * runner ended. Signals for everybody, such as a closing terminal's, must not end it first.
 */
const SCRIPT = `
trap '' HUP INT QUIT TERM
sessions=' '
while read -r change session; do
  case $change in
    started) sessions="$sessions$session " ;;
    ended) sessions="\${sessions%% $session *} \${sessions#* $session }" ;;
  esac
done
for stat in /proc/[0-9]*/stat; do
  { read -r line < "$stat"; } 2>/dev/null || continue
  set -- \${line##*) }
  case $sessions in *" $4 "*) kill -9 "-$3" ;; esac
done
for session in $sessions; do kill -9 "-$session"; done
`;

/** Starts a small process that ends what the runner started should the runner itself be killed. */
export function startWatcher(): Watcher {
  const child = spawn("/bin/sh", ["-c", SCRIPT], {
    cwd: "/",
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
