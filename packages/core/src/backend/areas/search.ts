import type { SearchService } from "../../agent/tool-services.ts";
import type { Area } from "../area.ts";
import { type SearchServiceDeps, searchDependencies } from "./search-dependencies.ts";

export interface SearchServices {
  readonly search: SearchService;
}

export const search: Area = {
  build: (services): SearchServices => ({ search: absentSearch(searchDependencies(services)) }),
};

/** Takes what the real one will be given. */
function absentSearch(_deps: SearchServiceDeps): SearchService {
  return {
    search: async () => {
      throw new Error("This Velmora can’t search the web.");
    },
  };
}
