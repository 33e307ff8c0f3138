import { createContext } from "react";

/** Opens a path in the Files pane, or null where the page has none. */
export const OpenPathContext = createContext<((path: string) => void) | null>(null);
