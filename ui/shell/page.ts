import { lazyRouteComponent, type RouteComponent } from "@tanstack/react-router";
import { MissingPage } from "./missing-page.tsx";

interface PageFile {
  readonly default: RouteComponent;
}

const files = import.meta.glob<PageFile>("../{sessions,library,coop}/*-page.tsx");
const missing = async (): Promise<PageFile> => ({ default: MissingPage });

/** The default export of a page's file, which loads when the page is first needed. */
export const page = (file: string): RouteComponent =>
  lazyRouteComponent(files[`../${file}.tsx`] ?? missing);
