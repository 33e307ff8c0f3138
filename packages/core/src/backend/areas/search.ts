/*
 * Makes web search an area of the backend: building it creates the search service from the shared
 * services, and its handlers are registered beside it.
 */
import { SearchService } from "../../search/search-service.ts";
import type { Area } from "../area.ts";
import { searchHandlers } from "../handlers/search.ts";
import { searchDependencies } from "./search-dependencies.ts";

export interface SearchServices {
  readonly search: SearchService;
}

export const search: Area = {
  build: (services): SearchServices => ({
    search: new SearchService(searchDependencies(services)),
  }),
  handlers: [searchHandlers],
};
