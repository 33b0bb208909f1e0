import { Heroes } from "./heroes";
import { showMayhem } from "./listen";

await showMayhem(Heroes, "overlay_replay_mayhem_overlay_data");
