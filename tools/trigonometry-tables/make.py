#!/usr/bin/env python3
"""Prints engine/src/base/exact/trigonometry-tables.cpp: python3 make.py >engine/src/base/exact/trigonometry-tables.cpp

Works in plain integers with 400 fraction bits, so it needs nothing but Python itself.
"""
from math import factorial

BITS = 400
ONE = 1 << BITS


def series(x, first_term, first_n, ratio):
    """Sum of an alternating series whose term n is the one before times -x*x, divided as `ratio` says."""
    total, power, n, sign = 0, first_term, first_n, 1
    while power:
        total += sign * ratio(power, n)
        power = power * x // ONE * x // ONE
        n, sign = n + 2, -sign
    return total


def arctangent(numerator, denominator):
    # Halved twice by atan x = 2 atan (x / (1 + sqrt(1 + x * x))), so that the series is short.
    from math import isqrt
    x = numerator * ONE // denominator
    for _ in range(2):
        x = x * ONE // (ONE + isqrt((ONE + x * x // ONE) * ONE))
    return 4 * series(x, x, 1, lambda power, n: power // n)


def sine(x):
    return series(x, x, 1, lambda power, n: power // factorial(n))


def cosine(x):
    return series(x, ONE, 0, lambda power, n: power // factorial(n))


def significand(fixed, bits):
    """The `bits` highest bits of a fixed-point number, rounded to nearest, and the exponent of the first."""
    if fixed == 0:
        return 0, 0
    exponent = fixed.bit_length() - 1
    drop = exponent + 1 - bits
    value = (fixed + (1 << (drop - 1))) >> drop
    if value >> bits:
        value, exponent = value >> 1, exponent + 1
    return value, exponent - BITS


def table(name, values):
    print(f"\nconst Wide {name}[{len(values)}] = {{")
    for fixed in values:
        value, exponent = significand(fixed, 128)
        print(f"    {{0x{value >> 64:016X}, 0x{value & (1 << 64) - 1:016X}, {exponent}, false}},")
    print("};")


print("""// Made by tools/trigonometry-tables/make.py; every entry is the exact value rounded to nearest.
#include "base/exact/trigonometry-tables.h"

namespace zq::base::game_math {""")
table("odd_reciprocals", [ONE // (2 * k + 1) for k in range(16)])
table("arctangent_steps", [arctangent(k, 256) for k in range(257)])
table("factorial_reciprocals", [ONE // factorial(n) for n in range(36)])
table("sine_steps", [sine(m * ONE // 64) for m in range(53)])
table("cosine_steps", [cosine(m * ONE // 64) for m in range(53)])
print("\nconst double arctangent_estimate_steps[65] = {")
for k in range(65):
    value, exponent = significand(arctangent(k, 64), 53)
    print(f"    {float(value) * 2.0 ** (exponent - 52) if value else 0.0!r},")
print("};\n\n}  // namespace zq::base::game_math")
