import type { Failure } from "../../shared/call";

const over = ["rift_draft_only", "mayhem_draft_only"];

/** For what the program didn't do: its draft ends a moment before its windows go, and then there is nothing to tell. */
export const reportInDraft = (failure: Failure) => {
    if (!over.includes(failure.code)) reportError(failure);
};
