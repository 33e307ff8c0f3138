/*
 * Hands the co-op view down the tree; without a provider, `SOLO_COOP_CONTEXT` applies.
 */
import { createContext, useContext } from "react";
import { type CoopView, SOLO_COOP_CONTEXT } from "./coop-view.ts";

export const CoopContext = createContext<CoopView>(SOLO_COOP_CONTEXT);

export const useCoop = () => useContext(CoopContext);
