import { createContext } from "react";

/** Runs a command in the terminal beside a conversation, or null where there is none. */
export const RunInTerminalContext = createContext<((command: string) => void) | null>(null);
