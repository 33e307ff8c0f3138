import { isPathLike, redactString } from "./redact-string.ts";
import { type PrivateWords, scrubSecrets } from "./scrub-secrets.ts";

const SECRET_OPTION = /key|token|secret|passw|auth|credential|cookie/i;

/** The program's name, and how long its arguments are. */
export function commandName(command: string): string {
  const trimmed = command.trim();
  const [first = ""] = trimmed.split(/\s/, 1);
  // A variable that is set for the program may hold a secret with a slash.
  const program = first.includes("=") ? "" : (first.split(/[/\\]/).at(-1) ?? "");
  const name = /^[\w.+-]{1,60}$/.test(program) ? program : "command";
  const rest = trimmed.length - first.length;
  return rest > 0 ? `${name} <${rest} characters of arguments>` : name;
}

export function redactArgs(args: readonly unknown[], who: PrivateWords): unknown[] {
  let isSecret = false;
  return args.map((arg) => {
    if (typeof arg !== "string") return arg;
    const hide = isSecret;
    isSecret = /^--?[\w-]+$/.test(arg) && SECRET_OPTION.test(arg);
    return hide ? "<redacted>" : redactArg(arg, who);
  });
}

function redactArg(arg: string, who: PrivateWords): string {
  const [, option, value] = /^(--?[\w-]+)=([\s\S]+)$/.exec(arg) ?? [];
  if (option !== undefined && value !== undefined) {
    const shown = SECRET_OPTION.test(option) ? "<redacted>" : redactString("", value, who);
    return `${option}=${shown}`;
  }
  if (isPathLike(arg)) return "<path>";
  if (/^[a-z][a-z\d+.-]*:\/\/\S+$/i.test(arg)) return redactString("", arg, who);
  const looksRandom = /^[\w-]{24,}$/.test(arg) && /\d/.test(arg) && /[a-z]/i.test(arg);
  return arg.length > 60 || looksRandom ? "<redacted>" : scrubSecrets(arg, who);
}
