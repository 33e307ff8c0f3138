import { readFile } from "node:fs/promises";
import { replaceFile } from "@velmora/core/fs/replace-file";
import { parseJson, rec } from "@velmora/core/loose-values";
import { DeviceLending, NO_LENDING } from "@velmora/protocol/device-lending";
import { KeyedQueue } from "@velmora/protocol/keyed-queue";

const Entry = DeviceLending.partial();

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

/** A file that can't be read lends nothing. */
const readEntries = async (path: string): Promise<Readonly<Record<string, unknown>>> =>
  rec(parseJson(await readFile(path, "utf8").catch(() => "")));

function lendingIn(entries: Readonly<Record<string, unknown>>, serverUrl: string): DeviceLending {
  return { ...NO_LENDING, ...Entry.safeParse(entries[serverUrl]).data };
}
