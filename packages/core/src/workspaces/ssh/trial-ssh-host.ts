import {
  chmodSync,
  existsSync,
  mkdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { trialFolder } from "../../trial-folder.ts";

/**
 * Lets in whom a server would, and asks as ssh does: only a script, and only without BatchMode. Its
 * files say what the host is like.
 */
const SSH = `#!/bin/sh
host_dir=$(dirname "$0")
echo >> "$host_dir/runs"
batch=no
while :; do
  case "$1" in
    -o) [ "$2" = BatchMode=yes ] && batch=yes; shift 2 ;;
    -p | -i) shift 2 ;;
    -*) echo "unknown option -- $1" >&2; exit 255 ;;
    *) break ;;
  esac
done
ask() { [ $batch = no ] && "$SSH_ASKPASS" "$1" | tee -a "$host_dir/answers"; }
refuse() { echo "$1" >&2; exit 255; }
has() { [ -f "$host_dir/$1" ]; }
is() { [ "$2" = "$(cat "$host_dir/$1")" ]; }

has down && refuse "ssh: connect to host $1 port 22: Connection refused"
has reinstalled && refuse "WARNING: REMOTE HOST IDENTIFICATION HAS CHANGED!
The fingerprint for the ED25519 key sent by the remote host is
SHA256:new.
Host key for [10.0.0.1]:2222 has changed and you have requested strict checking.
Host key verification failed."
for key in $(cat "$host_dir/unknown-keys"); do
  answer=$(ask "The authenticity of host '$1 (10.0.0.1)' can't be established.
ED25519 key fingerprint is SHA256:$key.
Are you sure you want to continue connecting (yes/no/[fingerprint])? ")
  [ "$answer" = yes ] || refuse "Host key verification failed."
  sed -i.old "/^$key$/d" "$host_dir/unknown-keys"
done
if has jump-password; then
  is jump-password "$(ask "(ada@gate) Password: ")" || refuse "ada@gate: Permission denied (password)."
fi
if has passphrase && is passphrase "$(ask "Enter passphrase for key '/key': ")"; then
  :
elif has password; then
  is password "$(ask "$1's password: ")" || refuse "$1: Permission denied (publickey,password)."
elif has passphrase; then
  refuse "$1: Permission denied (publickey)."
fi
shift
printf '%s\\n' "$*" >> "$host_dir/commands"
has greeting && cat "$host_dir/greeting"
export HOME="$host_dir/it's home" PATH="$host_dir/programs:$PATH"
has bare && export SHELL="$host_dir/programs/login" PATH="$host_dir/programs"
exec /bin/sh -c "$*"
`;

const FEW_PROGRAMS = [
  ...["sh", "env", "uname", "tail", "cut", "cat", "mkdir", "chmod", "mv", "sha256sum", "shasum"],
];

export interface TrialSshHost {
  /** The program that reaches it. */
  readonly ssh: string;
  readonly home: string;
  /** The commands that ran there, without those that only look whether ssh gets through. */
  commands(): string[];
  /** What ssh was answered, in the order of its questions. */
  answers(): string[];
  /** How often ssh ran, also in vain. */
  runs(): number;
  set(facts: TrialHostFacts): void;
  /** Puts a program before the machine's own one. */
  program(name: string, script: string): void;
}

export interface TrialHostFacts {
  /** Null for none. */
  readonly password?: string | null;
  /** Of the host through which the way leads. */
  readonly jumpPassword?: string | null;
  /** Of the key that the host accepts. */
  readonly passphrase?: string | null;
  /** The fingerprints that ssh doesn't know yet, of the host and of those on the way to it. */
  readonly unknownKeys?: readonly string[];
  readonly reinstalled?: true;
  readonly down?: true;
  /** What the person's start files print, to whoever comes. */
  readonly greeting?: string;
  /** Only few programs are found without the login shell, which is the program `login`. */
  readonly bare?: true;
}

/** For tests: an SSH host that is a folder of this machine. It lets everybody in until told otherwise. */
export function trialSshHost(facts: TrialHostFacts = {}): TrialSshHost {
  const folder = trialFolder();
  const file = (name: string) => join(folder, name);
  const [ssh, home] = [file("ssh"), file("it's home")];
  const lines = (name: string) =>
    existsSync(file(name)) ? readFileSync(file(name), "utf8").split("\n").slice(0, -1) : [];
  const put = (name: string, content: string | null | undefined) => {
    if (content === null) rmSync(file(name), { force: true });
    else if (content !== undefined) writeFileSync(file(name), content);
  };
  const program = (path: string, script: string) => {
    writeFileSync(path, script);
    chmodSync(path, 0o755);
  };

  const set = (given: TrialHostFacts) => {
    const { password, jumpPassword, passphrase, unknownKeys, reinstalled, down, greeting, bare } =
      given;
    put("password", password);
    put("jump-password", jumpPassword);
    put("passphrase", passphrase);
    put("unknown-keys", unknownKeys?.map((key) => `${key}\n`).join(""));
    put("reinstalled", reinstalled && "");
    put("down", down && "");
    put("greeting", greeting);
    put("bare", bare && "");
    for (const name of bare ? FEW_PROGRAMS : []) {
      const place = ["/bin", "/usr/bin"].map((bin) => join(bin, name)).find(existsSync);
      if (place) symlinkSync(place, file(`programs/${name}`));
    }
  };
  mkdirSync(home);
  mkdirSync(file("programs"));
  program(ssh, SSH);
  set({ unknownKeys: [], ...facts });
  return {
    ssh,
    home,
    commands: () => lines("commands").filter((command) => command !== "true"),
    answers: () => lines("answers"),
    runs: () => lines("runs").length,
    set,
    program: (name, script) => program(file(`programs/${name}`), `#!/bin/sh\n${script}\n`),
  };
}
