import type { Area } from "../../main/area";

export default { settings: { data: () => import("./settings") } } satisfies Area;
