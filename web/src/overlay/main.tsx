import { followPageSize } from "../shared/page_size";

followPageSize();

// One page for several windows; its address says which it is in.
const asked = new URLSearchParams(location.search);
if (asked.has("bpPoolQueue")) (await import("../pool/window")).showPool(asked);
else if (asked.has("draftPanel") || asked.has("draftTeam")) {
    const { showPanel } = await import("./draft/panel_window");
    const told = (["draft_bp", "draft_challenge"] as const).find((panel) => panel === asked.get("draftPanel"));
    await showPanel(told ?? (asked.has("draftTeam") ? "draft_team" : "draft_summary"));
} else await import("./main_overlay");
