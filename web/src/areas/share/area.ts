import type { Area } from "../../main/area";
import { roomsOffered } from "./offered";

export default { pages: { "/share": () => import("./share") }, offered: roomsOffered } satisfies Area;
