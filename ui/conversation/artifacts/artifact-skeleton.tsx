/*
 * Holds the place of an artifact that can't be shown yet, hidden from screen readers by
 * aria-hidden.
 */
import { Skeleton } from "../../kit/skeleton.tsx";

export function ArtifactSkeleton() {
  return (
    <div aria-hidden className="flex flex-col gap-3 p-6">
      <Skeleton className="h-6 w-1/3" />
      <Skeleton className="h-4 w-2/3" />
      <Skeleton className="h-4 w-1/2" />
      <Skeleton className="h-48 w-full" />
    </div>
  );
}
