/*
 * Imports a pasted memory export and reports progress, outcome and error as state for the dialog
 * to show. `start` splits the text, sends the pieces one at a time and gathers the changes from
 * all the answers, which become the closing summary.
 */
import {
  type MemoryChange,
  splitMemoryExport,
  summarizeMemoryImport,
} from "@velmora/protocol/memory";
import { useState } from "react";
import { describeError } from "../../client/describe-error.ts";
import { useMemoryModel } from "../../client/memory-model.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { refreshMemory } from "./refresh-memory.ts";

export interface MemoryImportPart {
  /**
   * Counts from 1, so the first of three parts is number 1 with a total of 3.
   */
  readonly number: number;
  readonly total: number;
}

/**
 * Lets a summary follow a colon: "Added two" becomes "added two", and an empty text stays empty.
 */
const inSentence = (text: string) => text.charAt(0).toLowerCase() + text.slice(1);

/** Sends an export part after part: each sees what the ones before it wrote. */
export function useMemoryImport() {
  const { model } = useMemoryModel();
  const [part, setPart] = useState<MemoryImportPart | null>(null);
  const [running, setRunning] = useState(false);
  const [result, setResult] = useState<{ text: string; added: boolean } | null>(null);
  const [error, setError] = useState<string | null>(null);

  const start = async (text: string) => {
    setRunning(true);
    setError(null);
    setResult(null);
    // Declared outside the `try` so that the `catch` can still tell what earlier parts changed.
    const changes: MemoryChange[] = [];
    try {
      const parts = splitMemoryExport(text);
      for (const [index, piece] of parts.entries()) {
        setPart({ number: index + 1, total: parts.length });
        // Awaited inside the loop because a later part builds on what the earlier ones wrote;
        // sending them together would lose that.
        const answer = await rpcClient.call("memory.import", {
          text: piece,
          ...(model && { model }),
        });
        changes.push(...answer.changes);
        // Refreshes after each part, so entries already written show up while the rest is still
        // running.
        void refreshMemory();
      }
      // A text that splits into no parts also ends here, with no changes and `added` false.
      setResult(
        changes.length > 0
          ? { text: `${summarizeMemoryImport(changes)}.`, added: true }
          : {
              text: "Nothing in it could be added to memory. Check that you pasted the whole answer.",
              added: false,
            },
      );
    } catch (failure) {
      // Parts that succeeded before the failure stay in memory, so the error message names their
      // changes too.
      const before =
        changes.length > 0 ? ` Before that: ${inSentence(summarizeMemoryImport(changes))}.` : "";
      setError(describeError(failure).message + before);
    }
    setPart(null);
    setRunning(false);
  };

  return { part, running, result, error, start };
}
