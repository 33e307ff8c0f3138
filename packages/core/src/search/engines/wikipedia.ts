import { decodeEntities } from "../../html/html-entities.ts";
import { arr, parseJson, rec, str } from "../../loose-values.ts";
import { clean, withoutTags } from "../clean-text.ts";
import { API_HEADERS, addressOf, keylessEngine } from "./keyless-engine.ts";

/** Holds nobody back who asks now and then. */
export const wikipedia = (endpoint: string) =>
  keylessEngine({
    id: "wikipedia",
    name: "Wikipedia",
    family: "wikipedia",
    gapMs: 0,
    kind: "api",
    limits: [],
    ask: ({ query }) => {
      const search = { action: "query", list: "search", srsearch: query, srlimit: "8" };
      const url = addressOf(endpoint, { ...search, format: "json", origin: "*" });
      return { url, init: { headers: API_HEADERS } };
    },
    read: (body) => ({
      results: arr(rec(rec(parseJson(body)).query).search).flatMap((entry) => {
        const { title: written, snippet } = rec(entry);
        const title = str(written);
        if (!title) return [];
        const path = encodeURIComponent(title.replaceAll(" ", "_"));
        return {
          title: clean(title, 200),
          url: `${new URL(endpoint).origin}/wiki/${path}`,
          snippet: clean(decodeEntities(withoutTags(str(snippet) ?? "")), 500),
        };
      }),
    }),
  });
