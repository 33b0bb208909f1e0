/*
 * Holds damage split by kind, so that each kind can be treated on its own until total() adds them
 * up. The functions at the end make damage of a single kind, and the operators combine or scale
 * whole amounts.
 */
#pragma once

namespace tarnivel::coach {

struct DamageParts {
    double physical = 0;
    double magic = 0;
    double pure = 0;  // true damage, which nothing reduces

    double total() const { return physical + magic + pure; }
    DamageParts& operator+=(const DamageParts& more) {
        physical += more.physical;
        magic += more.magic;
        pure += more.pure;
        return *this;
    }
    // Scales true damage too; a reduction for one kind has to change that field alone.
    DamageParts& operator*=(double factor) {
        physical *= factor;
        magic *= factor;
        pure *= factor;
        return *this;
    }
    friend DamageParts operator*(DamageParts parts, double factor) { return parts *= factor; }
    friend DamageParts operator+(DamageParts parts, const DamageParts& more) { return parts += more; }
    bool operator==(const DamageParts&) const = default;
};

constexpr DamageParts physical_damage(double amount) { return {amount, 0, 0}; }
constexpr DamageParts magic_damage(double amount) { return {0, amount, 0}; }
constexpr DamageParts true_damage(double amount) { return {0, 0, amount}; }

}
