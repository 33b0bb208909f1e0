import type { Area } from "../../main/area";

export default { settings: { shortcuts: () => import("./settings") } } satisfies Area;
