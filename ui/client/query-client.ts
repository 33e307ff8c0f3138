import { QueryClient } from "@tanstack/react-query";
import { queryKeys } from "./query-keys.ts";

/**
 * Everything that the server told this window. Events keep it fresh, so nothing grows old by itself;
 * and a computer without internet still reaches its own backend, so being offline holds nothing back.
 */
export const queryClient = new QueryClient({
  defaultOptions: {
    queries: {
      staleTime: Number.POSITIVE_INFINITY,
      refetchOnWindowFocus: false,
      retry: 1,
      networkMode: "always",
    },
    mutations: { networkMode: "always" },
  },
});

// These are also read without a component that watches them, so they must not be forgotten.
for (const key of ["appInfo", "settings", "account", "dictation", "decisions"] as const)
  queryClient.setQueryDefaults(queryKeys[key], { gcTime: Number.POSITIVE_INFINITY });
