/**
 * The program that a browser starts for the extension, and the extension's only way to the desktop
 * app: it relays their messages until either side ends. Browsers start it anew for each connection,
 * so it loads nothing that it doesn't need.
 */
import { readFileSync } from "node:fs";
import { connect } from "node:net";
import { FrameReader, frame } from "./frames.ts";

const { VELMORA_BROWSER_SOCKET: path, VELMORA_BROWSER_TOKEN: tokenFile } = process.env;
if (path) relay(path);

function relay(path: string): void {
  if (!tokenFile) process.exit(2);
  const token = orFail(() => readFileSync(tokenFile, "utf8").trim());
  const app = connect(path);
  const post = (message: unknown) => app.write(`${JSON.stringify(message)}\n`);
  // Written before anything that the browser says, which waits until the socket is open.
  post({ auth: token });

  const frames = new FrameReader((json) => post(JSON.parse(json)));
  process.stdin.on("data", (piece: Buffer) => orFail(() => frames.push(piece)));
  // What it said last still goes out.
  process.stdin.on("end", () => app.end(() => process.exit(0)));

  let open = "";
  app.setEncoding("utf8").on("data", (text: string) => {
    const lines = text.split("\n");
    lines[0] = open + lines[0];
    open = lines.pop() ?? "";
    for (const line of lines) if (line) process.stdout.write(frame(line));
  });
  app.on("error", () => process.exit(1));
  // The browser gets what came last, too.
  app.on("close", () => process.stdout.write("", () => process.exit(0)));
}

/** The browser sees that the host ended; there is nobody to tell more. */
function orFail<Result>(work: () => Result): Result {
  try {
    return work();
  } catch {
    process.exit(1);
  }
}
