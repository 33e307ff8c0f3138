import { readFile } from "node:fs/promises";
import { codeOf } from "@velmora/core/code-of";
import { replaceFile } from "@velmora/core/fs/replace-file";
import { isRecord, parseJson } from "@velmora/core/loose-values";
import { DeviceLending, NO_LENDING } from "@velmora/protocol/device-lending";
import { KeyedQueue } from "@velmora/protocol/keyed-queue";

/** What the person lends the server now; whoever checks it asks anew each time. */
export async function readLending(path: string, serverUrl: string): Promise<DeviceLending> {
  return lendingIn(await readEntries(path), serverUrl);
}

const changes = new KeyedQueue<string>();

/** Changes what one server is lent, and answers what it is from then on. */
export function changeLending(
  path: string,
  serverUrl: string,
  change: (lending: DeviceLending) => DeviceLending,
): Promise<DeviceLending> {
  return changes.run(path, async () => {
    const entries = await readEntries(path);
    const next = DeviceLending.parse(change(lendingIn(entries, serverUrl)));
    await replaceFile(path, `${JSON.stringify({ ...entries, [serverUrl]: next }, null, 2)}\n`);
    return next;
  });
}

type Entries = Readonly<Record<string, unknown>>;

/** What holds for servers without an entry, once nobody can tell which had one. */
const ANY_SERVER = "*";

/** What can't be read is off: the person may have refused it. */
const OFF: DeviceLending = { ...NO_LENDING, home: false };

async function readEntries(path: string): Promise<Entries> {
  try {
    const entries = parseJson(await readFile(path, "utf8"));
    if (isRecord(entries)) return entries;
  } catch (error) {
    if (codeOf(error) === "ENOENT") return {};
  }
  return { [ANY_SERVER]: OFF };
}

function lendingIn(entries: Entries, serverUrl: string): DeviceLending {
  const entry = entries[serverUrl] ?? entries[ANY_SERVER] ?? NO_LENDING;
  if (!isRecord(entry)) return OFF;
  const { shape } = DeviceLending;
  const read = <Key extends keyof DeviceLending>(key: Key): DeviceLending[Key] => {
    const { data = OFF[key] } = shape[key].safeParse(entry[key] ?? NO_LENDING[key]);
    return data as DeviceLending[Key];
  };
  return {
    scratch: read("scratch"),
    ssh: read("ssh"),
    connectors: read("connectors"),
    http: read("http"),
    home: read("home"),
  };
}
