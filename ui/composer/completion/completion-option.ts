/*
 * Describes one row of the completion list and what picking it does.
 */
import type { ReactNode } from "react";
import type { IconSource } from "../../kit/icon.tsx";

export interface CompletionOption {
  readonly key: string;
  readonly icon: IconSource;
  readonly title: string;
  readonly content: ReactNode;
  readonly pick: () => void;
}
