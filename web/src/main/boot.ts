import { followErrors, tellSupport } from "../shared/reports";

// Before all other scripts of the main window, so that their faults are heard of too.
tellSupport("main_startup", { stage: "renderer_boot" });
followErrors();
