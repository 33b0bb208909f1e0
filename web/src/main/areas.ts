import type { Area } from "./area";

// Each folder of `areas` registers itself, so that adding one changes no other file.
const found = import.meta.glob<Area>("../areas/*/area.ts", { eager: true, import: "default" });
export const areas = Object.values(found);
