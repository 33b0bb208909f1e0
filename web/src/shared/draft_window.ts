// Once the player has moved the draft's window himself, it doesn't go back to the client's side, until he has all windows
// put back.
const moved = "the draft's window was moved";

export const isDraftWindowMoved = () => localStorage.getItem(moved) !== null;
export const noteDraftWindowMoved = () => localStorage.setItem(moved, "yes");
export const forgetDraftWindowMoved = () => localStorage.removeItem(moved);
