/*
 * Converts the one page it is started with and posts the Markdown back.
 */
import { parentPort, workerData } from "node:worker_threads";
import { pageMarkdown } from "./page-markdown.ts";

const { html, pageUrl }: { readonly html: string; readonly pageUrl: string } = workerData;
parentPort?.postMessage(pageMarkdown(html, pageUrl));
