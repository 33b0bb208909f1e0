const order = ["S", "A", "B", "C", "D", "E", "F"];

/** Lower is better: "S+" before "S" before "S-" before "A+". */
const rank = (grade: string) => {
    const letter = order.indexOf(grade[0] ?? "");
    return 3 * (letter < 0 ? order.length : letter) + (grade.endsWith("+") ? 0 : grade.endsWith("-") ? 2 : 1);
};

export const bestFirst = (one: string, other: string) => rank(one) - rank(other);

/** The highest of them, which is shown so that it is found at a glance. */
export const bestOf = (grades: string[]) => grades.toSorted(bestFirst)[0];

export const Grade = ({ grade, best }: { grade: string; best: boolean }) => <b class={best ? "best" : undefined}>{grade}</b>;
