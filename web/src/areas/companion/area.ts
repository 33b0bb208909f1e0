import type { Area } from "../../main/area";

export default { settings: { companion: () => import("./settings") } } satisfies Area;
