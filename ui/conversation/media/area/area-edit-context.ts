import type { GeneratedImageMeta } from "@velmora/protocol/images";
import { createContext, use } from "react";

export interface AreaEdit {
  /** Lets the person mark what is to change in the picture. */
  open(image: GeneratedImageMeta): void;
}

export const AreaEditContext = createContext<AreaEdit | null>(null);

/** Null where pictures can't be changed. */
export const useAreaEdit = () => use(AreaEditContext);
