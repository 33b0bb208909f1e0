import { Augments } from "./augments";
import { showMayhem } from "./listen";

await showMayhem(Augments, "overlay_get_mayhem_overlay_data");
