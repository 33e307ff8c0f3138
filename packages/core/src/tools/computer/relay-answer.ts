import { messageOf } from "../../message-of.ts";
import type { ComputerToolDeps } from "./computer.ts";

/** Tells the computer what the person answered on another device. */
export async function relayAnswer(
  { call }: ComputerToolDeps,
  sessionId: string,
  method: "access.grant" | "control.allow",
  params: Readonly<Record<string, unknown>>,
): Promise<void> {
  try {
    await call(sessionId, method, params);
  } catch (error) {
    if (!messageOf(error).startsWith("Unknown computer use request")) throw error;
    throw new Error(
      "The desktop app on that computer is too old to take an answer given on another device: update it there, or answer the card in it.",
    );
  }
}

/** The part of a card's input that says which computer it is about, where that is known. */
export async function cardComputer({ where }: ComputerToolDeps, sessionId: string) {
  const computer = await where?.(sessionId).catch(() => null);
  return computer ? { computer } : {};
}
