import { parentPort, workerData } from "node:worker_threads";
import { pageMarkdown } from "../html/page-markdown.ts";
import { relevantExcerpt } from "./relevant-excerpt.ts";

interface Task {
  readonly html: string;
  readonly pageUrl: string;
  readonly query: string;
}

const { html, pageUrl, query }: Task = workerData;
parentPort?.postMessage(relevantExcerpt(pageMarkdown(html, pageUrl), query) ?? null);
