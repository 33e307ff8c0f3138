import "./kit/styles.css";
import "./client/zod-setup.ts";
import { QueryClientProvider } from "@tanstack/react-query";
import { RouterProvider } from "@tanstack/react-router";
import { StrictMode } from "react";
import { createRoot } from "react-dom/client";
import { installErrorCapture } from "./client/last-error.ts";
import { queryClient } from "./client/query-client.ts";
import { Toaster } from "./kit/toaster.tsx";
import { AppRouter } from "./shell/app-router.ts";
import { FocusRingMarker } from "./shell/focus-ring-marker.ts";
import { StartGate } from "./shell/start/start-gate.tsx";

FocusRingMarker(document);
installErrorCapture();

const root = document.getElementById("root");
if (root) {
  createRoot(root).render(
    <StrictMode>
      <QueryClientProvider client={queryClient}>
        <StartGate>
          <RouterProvider router={AppRouter} />
        </StartGate>
        <Toaster />
      </QueryClientProvider>
    </StrictMode>,
  );
}
