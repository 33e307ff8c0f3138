/*
 * Builds the completion rows for a slash command that is being written. The commands passed in are
 * joined with those fetched for the folder, then filtered and ordered by the query. Picking a row
 * either runs the command at once or writes it into the box.
 */
import { useQuery } from "@tanstack/react-query";
import { Sparkles, SquareSlash } from "lucide-react";
import { rpcClient } from "../../client/rpc-client.ts";
import type { ComposerCommand } from "../composer-command.ts";
import type { CompletionOption } from "./completion-option.ts";
import { rankByPrefix } from "./rank-by-prefix.ts";

interface Input {
  /** Null while no command is being written. */
  query: string | null;
  commands: readonly ComposerCommand[];
  workspaceId: string | undefined;
  onChange: (text: string, caret: number) => void;
}

/** The page's commands, then the skills and commands of the folder. */
export function useCommandOptions({ query, commands, workspaceId, onChange }: Input) {
  const { data: found = [] } = useQuery({
    queryKey: ["slash", workspaceId ?? null],
    queryFn: () => rpcClient.call("slash.list", workspaceId ? { workspaceId } : {}),
    enabled: query !== null,
    staleTime: 5000,
  });
  // Has to stay below `useQuery`, since hooks must run in the same order on each render.
  if (query === null) return [];
  // A passed command wins over a fetched one of the same name, which also keeps the two from
  // sharing a row key.
  const others: ComposerCommand[] = found
    .filter(({ name }) => !commands.some((command) => command.name === name))
    .map(({ name, description, kind, argumentHint }) => ({
      name,
      description,
      icon: kind === "skill" ? Sparkles : SquareSlash,
      ...(argumentHint && { argumentHint }),
    }));
  // For "re", "review" comes before "compare", which holds it further in.
  return rankByPrefix([...commands, ...others], query).map(
    (command): CompletionOption => ({
      key: command.name,
      icon: command.icon ?? SquareSlash,
      title: command.description,
      content: (
        <>
          /{command.name} <span className="text-muted">{command.argumentHint}</span>{" "}
          <span className="text-sm text-muted">{command.description}</span>
        </>
      ),
      pick: () => {
        if (command.run && !command.argumentHint) {
          // Empties the box before the command runs, so its name is not left behind.
          onChange("", 0);
          command.run("");
          return;
        }
        // The trailing space ends the command query, which closes the list and leaves the caret
        // ready for arguments.
        const text = `/${command.name} `;
        onChange(text, text.length);
      },
    }),
  );
}
