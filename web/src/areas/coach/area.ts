import type { Area } from "../../main/area";

export default { settings: { coach: () => import("./settings") } } satisfies Area;
