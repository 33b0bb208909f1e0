import type { Area } from "../../main/area";

export default { settings: { account: () => import("./settings") } } satisfies Area;
