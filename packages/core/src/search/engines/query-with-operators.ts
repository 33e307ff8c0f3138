import type { SearchRequest } from "../search-engine.ts";
import { operators } from "../site-operators.ts";

export const queryWithOperators = ({ query, allowed, blocked }: SearchRequest): string =>
  `${query} ${operators(allowed, blocked)}`.trim();
