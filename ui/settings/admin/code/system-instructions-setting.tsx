/*
 * Loads the instruction file over RPC, edits it in a long text field and writes it back whole. The
 * query cache holds the saved text, and a successful save updates that cache directly.
 */
import { useQuery } from "@tanstack/react-query";
import { PERSONAL_INSTRUCTIONS_MAX as SYSTEM_INSTRUCTIONS_MAX } from "@velmora/protocol/prefs";
import { queryClient } from "../../../client/query-client.ts";
import { queryKeys } from "../../../client/query-keys.ts";
import { rpcClient } from "../../../client/rpc-client.ts";
import { useActionError } from "../../../client/use-action-error.ts";
import { LongTextSetting } from "../../long-text-setting.tsx";
import { SettingRow } from "../../setting-row.tsx";

const example = `# Conventions

- Use npm, never another package tool.
- Run the tests before each commit.`;

/** The instruction file that lies beside the server's settings. */
export function SystemInstructionsSetting() {
  const { data } = useQuery({
    queryKey: queryKeys.systemInstructions,
    queryFn: () => rpcClient.call("instructions.get", {}),
  });
  const { error, run } = useActionError();
  const save = (content: string) =>
    run(async () => {
      await rpcClient.call("instructions.set", { content });
      // Runs only after the server took the text. A failed call leaves the cache as it was, and
      // the saved text is shown without another fetch.
      queryClient.setQueryData(queryKeys.systemInstructions, { content });
    });
  return (
    <SettingRow id="instructions.system" error={error} stacked>
      {(label) => (
        <LongTextSetting
          label={label}
          saved={data?.content ?? ""}
          max={SYSTEM_INSTRUCTIONS_MAX}
          disabled={!data}
          monospace
          placeholder={example}
          onSave={save}
        />
      )}
    </SettingRow>
  );
}
