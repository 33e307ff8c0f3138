/*
 * Lists the displays that show something, by asking the X server's RandR extension for its outputs
 * and then for the area of each one in use. The requests run one after another, and the first that
 * fails rejects the whole list.
 */
import type { HelperDisplay, ScreenRect } from "../helper/helper-types.ts";
import type { XServer } from "./x-server.ts";

type Done<Answer> = (error: Error | null, answer: Answer) => void;

interface Output {
  /** What shows on it; 0 when nothing is connected, or it is off. */
  readonly crtc: number;
  readonly name: string;
}

interface RandR {
  GetScreenResourcesCurrent(window: number, done: Done<{ readonly outputs: number[] }>): void;
  GetOutputInfo(output: number, at: number, done: Done<Output>): void;
  GetCrtcInfo(crtc: number, at: number, done: Done<ScreenRect>): void;
  GetOutputPrimary(window: number, done: Done<number>): void;
}

export async function listDisplays(server: XServer): Promise<HelperDisplay[]> {
  const randr = await server.extension<RandR>("randr");
  // Turns a request that ends in a callback into a promise.
  const ask = <Answer>(request: (done: Done<Answer>) => void) =>
    new Promise<Answer>((done, fail) => {
      request((error, answer) => (error ? fail(error) : done(answer)));
    });
  const { outputs } = await ask<{ outputs: number[] }>((done) =>
    randr.GetScreenResourcesCurrent(server.root, done),
  );
  const primary = await ask<number>((done) => randr.GetOutputPrimary(server.root, done));
  const displays: HelperDisplay[] = [];
  for (const output of outputs) {
    const { crtc, name } = await ask<Output>((done) => randr.GetOutputInfo(output, 0, done));
    // An output that shows nothing has no area to ask for.
    if (!crtc) continue;
    const { x, y, width, height } = await ask<ScreenRect>((done) =>
      randr.GetCrtcInfo(crtc, 0, done),
    );
    const isPrimary = output === primary;
    displays.push({ id: String(output), name, primary: isPrimary, x, y, width, height });
  }
  // The server may name no primary output, or one that is off and so was skipped. Then the first
  // in the list takes its place; an empty list stays empty.
  if (displays.some((display) => display.primary)) return displays;
  return displays.map((display, at) => ({ ...display, primary: at === 0 }));
}
