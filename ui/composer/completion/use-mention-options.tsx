/*
 * Builds the rows for an "@" mention: matching models first, then files found in the folder. The
 * debounced query drives the search and the model filter, while the text is cut at the live
 * mention and caret. Picking a model removes the mention and reports the model; picking a file
 * writes its path into the text.
 */
import { keepPreviousData, useQuery } from "@tanstack/react-query";
import { Cpu, File } from "lucide-react";
import { queryKeys } from "../../client/query-keys.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { useDebouncedValue } from "../../client/use-debounced-value.ts";
import type { AnswerWithOption } from "../../conversation/coop/answer-with-groups.ts";
import type { CompletionOption } from "./completion-option.ts";
import type { Mention } from "./mention-at-caret.ts";

const fileSearchDebounceMs = 120;

interface Input {
  mention: Mention | null;
  text: string;
  caret: number;
  workspaceId: string | undefined;
  models: readonly AnswerWithOption[] | undefined;
  onModel: ((option: AnswerWithOption) => void) | undefined;
  onChange: (text: string, caret: number) => void;
}

/** Models that may answer, and files of the folder; null until the first search has answered. */
export function useMentionOptions(input: Input): CompletionOption[] | null {
  const { mention, text, caret, workspaceId, models, onModel, onChange } = input;
  // Can lag behind `mention`, so it may still be null when a mention has just begun; that is
  // checked separately below.
  const query = useDebouncedValue(mention?.query ?? null, fileSearchDebounceMs);
  // The previous rows stay while the next search runs, so the list does not vanish between
  // keystrokes.
  const { data: files } = useQuery({
    queryKey: [...queryKeys.workspace(workspaceId ?? ""), "find", query],
    queryFn: () =>
      rpcClient.call("workspaces.findFiles", {
        workspaceId: workspaceId ?? "",
        query: query ?? "",
      }),
    enabled: workspaceId !== undefined && query !== null,
    staleTime: 5000,
    placeholderData: keepPreviousData,
  });
  // Without a folder there is no search to wait for, and models alone make up the rows.
  if (!mention || query === null || (workspaceId !== undefined && !files)) return null;

  const before = text.slice(0, mention.start);
  const after = text.slice(caret);
  const matchingModels = onModel ? filterModelOptions(models ?? [], query) : [];
  return [
    ...matchingModels.map((option) => ({
      key: `model:${option.value}`,
      icon: Cpu,
      title: `${option.label} · ${option.group}`,
      content: (
        <>
          {option.label} <span className="text-muted">{option.group}</span>
        </>
      ),
      pick: () => {
        const kept = before + after;
        const trimmed = kept.trimStart();
        onChange(trimmed, Math.max(0, mention.start - (kept.length - trimmed.length)));
        onModel?.(option);
      },
    })),
    ...(files ?? []).map((path) => {
      // A path without a slash gives -1 + 1 = 0, so its folder part is empty.
      const nameStart = path.lastIndexOf("/") + 1;
      return {
        key: `file:${path}`,
        icon: File,
        title: path,
        content: (
          <span className="font-mono text-sm">
            <span className="text-muted">{path.slice(0, nameStart)}</span>
            {path.slice(nameStart)}
          </span>
        ),
        pick: () => {
          const mentioned = `${before}@${path} `;
          onChange(mentioned + after, mentioned.length);
        },
      };
    }),
  ];
}

/**
 * An empty query keeps each enabled option, since every string includes the empty one.
 */
function filterModelOptions(options: readonly AnswerWithOption[], query: string) {
  const wanted = query.toLowerCase();
  return options.filter(
    ({ disabled, label, value, group }) =>
      !disabled && [label, value, group].some((text) => text.toLowerCase().includes(wanted)),
  );
}
