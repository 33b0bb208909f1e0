import { Failure } from "../shared/call";
import { readLook } from "./look_file";

// A page that nobody sees, in a process of its own: strangers draw looks, and what a drawing takes, nobody knows before it
// is drawn. The program ends the process when it takes too much.

declare global {
    interface Window {
        readLook(zip: string): void;
        /** What came of it: a `LookFile`, or why it was refused. */
        look?: object;
    }
}

window.readLook = (zip) => {
    readLook(new Blob([Uint8Array.from(atob(zip), (letter) => letter.charCodeAt(0))])).then(
        (look) => (window.look = look),
        (failure) => (window.look = { refused: failure instanceof Failure ? failure.code : "look_damaged" }),
    );
};
