// Once the player has moved the draft's window himself, it doesn't go back to the client's side, until he has all windows
// put back.
const moved = "the draft's window was moved";

export const isDraftWindowMoved = () => localStorage.getItem(moved) !== null;
export const noteDraftWindowMoved = () => localStorage.setItem(moved, "yes");

/** The window's own page hears of it, also where he hadn't moved it: only what is there can be taken away. */
export const forgetDraftWindowMoved = () => {
    noteDraftWindowMoved();
    localStorage.removeItem(moved);
};
/** Until the returned function is called */
export const whenDraftWindowIsPutBack = (place: () => void) => {
    const hear = ({ key, newValue }: StorageEvent) => {
        if (key === moved && newValue === null) place();
    };
    addEventListener("storage", hear);
    return () => removeEventListener("storage", hear);
};
