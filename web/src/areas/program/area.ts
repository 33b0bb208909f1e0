import type { Area } from "../../main/area";

export default { settings: { program: () => import("./settings") } } satisfies Area;
