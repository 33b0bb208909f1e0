import type { Area } from "../../main/area";

export default { settings: { overlays: () => import("./settings") } } satisfies Area;
