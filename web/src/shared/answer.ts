import type { Failure } from "./call";

/** For an answer that is one although it tells of no success. */
export const answerOf = (failure: Failure) => {
    if (!failure.answer) throw failure;
    return failure.answer;
};
