import type { Area } from "../../main/area";

export default { pages: { "/share": () => import("./share") } } satisfies Area;
