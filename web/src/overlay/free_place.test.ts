import { expect, test } from "vitest";
import { wayAround } from "./free_place";

test("what comes later doesn't hide below a panel that the player has put there", () => {
    const game = [1920, 1080] as const;
    const countdown = [1650, 150, 1900, 190] as const;
    const way = (...others: [number, number, number, number][]) => wayAround([...countdown], others, game);
    expect(way([1000, 150, 1200, 400])).toEqual([0, 0]);
    expect(way([1640, 140, 1890, 300])).toEqual([0, 158]);
    expect(way([1640, 140, 1890, 300], [1640, 320, 1890, 400])).toEqual([0, 258]);
    expect(way([1640, 140, 1890, 620]), "beside one that is too tall").toEqual([-268, 0]);
    expect(wayAround([20, 150, 270, 190], [[10, 140, 260, 620]], game)).toEqual([248, 0]);
});
