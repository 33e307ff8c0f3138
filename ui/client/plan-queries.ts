/*
 * Reads how far a person's sign-in or connection to outside services has got. Each exported hook
 * hands its cache key, its call and a test for unfinished work to one shared hook, which repeats
 * the call while that test holds.
 */
import { type UseQueryResult, useQuery } from "@tanstack/react-query";
import type { ClaudeCodeStatus } from "@velmora/protocol/models";
import type {
  ChatGptStatus,
  CopilotStatus,
  OpenRouterStatus,
} from "@velmora/protocol/rpc/contract/providers";
import { queryKeys } from "./query-keys.ts";
import { rpcClient } from "./rpc-client.ts";

/** No event tells how a sign-in gets on, so it is asked for while one is under way. */
function usePolledStatus<Status>(
  queryKey: readonly string[],
  queryFn: () => Promise<Status>,
  isUnderWay: (status: Status) => boolean,
  enabled: boolean,
): UseQueryResult<Status> {
  return useQuery({
    queryKey,
    queryFn,
    enabled,
    // Decided anew from the latest data: a `signingIn` of true brings the next request after 1000
    // ms, false ends the polling. Before the first answer there is nothing to test, so no
    // repetition is planned.
    refetchInterval: ({ state: { data } }) =>
      data !== undefined && isUnderWay(data as Status) ? 1000 : false,
  });
}

/**
 * The plan usage reading has the same key and call, so both share one cached answer.
 */
export const useChatGptStatus = (enabled = true): UseQueryResult<ChatGptStatus> =>
  usePolledStatus(
    queryKeys.chatgpt,
    () => rpcClient.call("chatgpt.status", {}),
    ({ signingIn }) => signingIn,
    enabled,
  );

export const useCopilotStatus = (enabled = true): UseQueryResult<CopilotStatus> =>
  usePolledStatus(
    queryKeys.copilot,
    () => rpcClient.call("copilot.status", {}),
    ({ signingIn }) => signingIn,
    enabled,
  );

/**
 * An installation counts as under way too. Both fields are compared with undefined, so any other
 * value in either keeps the polling going.
 */
export const useClaudeCodeStatus = (enabled = true): UseQueryResult<ClaudeCodeStatus> =>
  usePolledStatus(
    queryKeys.claudeCode,
    () => rpcClient.call("claudeCode.status", {}),
    ({ installing, signingIn }) => installing !== undefined || signingIn !== undefined,
    enabled,
  );

export const useOpenRouterStatus = (enabled = true): UseQueryResult<OpenRouterStatus> =>
  usePolledStatus(
    queryKeys.openrouter,
    () => rpcClient.call("openrouter.status", {}),
    ({ connecting }) => connecting,
    enabled,
  );
