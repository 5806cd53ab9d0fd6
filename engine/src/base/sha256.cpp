/*
 * Hashes a stream of bytes handed over in pieces of whatever size. update first tops up a partly
 * filled block, then compresses whole 64-byte blocks straight from the caller's memory and keeps
 * the rest in the hasher, so between calls `waiting` stays below 64. finish sends the padding
 * through the same update and reads the digest out of the chain. Two routines turn blocks into the
 * same chain, and compress settles on one at its first call.
 */
#include "base/sha256.h"

#include <cpuid.h>
#include <immintrin.h>

#include <algorithm>
#include <bit>

#include "base/hex-text.h"

namespace zq::base::sha256 {
namespace {

alignas(16) constexpr u32 round_constants[64] = {
    0x428A2F98, 0x71374491, 0xB5C0FBCF, 0xE9B5DBA5, 0x3956C25B, 0x59F111F1, 0x923F82A4, 0xAB1C5ED5,
    0xD807AA98, 0x12835B01, 0x243185BE, 0x550C7DC3, 0x72BE5D74, 0x80DEB1FE, 0x9BDC06A7, 0xC19BF174,
    0xE49B69C1, 0xEFBE4786, 0x0FC19DC6, 0x240CA1CC, 0x2DE92C6F, 0x4A7484AA, 0x5CB0A9DC, 0x76F988DA,
    0x983E5152, 0xA831C66D, 0xB00327C8, 0xBF597FC7, 0xC6E00BF3, 0xD5A79147, 0x06CA6351, 0x14292967,
    0x27B70A85, 0x2E1B2138, 0x4D2C6DFC, 0x53380D13, 0x650A7354, 0x766A0ABB, 0x81C2C92E, 0x92722C85,
    0xA2BFE8A1, 0xA81A664B, 0xC24B8B70, 0xC76C51A3, 0xD192E819, 0xD6990624, 0xF40E3585, 0x106AA070,
    0x19A4C116, 0x1E376C08, 0x2748774C, 0x34B0BCB5, 0x391C0CB3, 0x4ED8AA4A, 0x5B9CCA4F, 0x682E6FF3,
    0x748F82EE, 0x78A5636F, 0x84C87814, 0x8CC70208, 0x90BEFFFA, 0xA4506CEB, 0xBEF9A3F7, 0xC67178F2};

using Chain = std::array<u32, 8>;

// Each byte is widened before its shift: a plain u8 would become a signed int, and 0x80 << 24 does
// not fit in one.
u32 big_endian(const u8* bytes) { return u32{bytes[0]} << 24 | u32{bytes[1]} << 16 | u32{bytes[2]} << 8 | bytes[3]; }

void compress_plainly(Chain& chain, const u8* bytes, u64 blocks) {
  for (; blocks > 0; --blocks, bytes += 64) {
    u32 w[64];
    for (int i = 0; i < 16; ++i) w[i] = big_endian(bytes + 4 * i);
    for (int i = 16; i < 64; ++i) {
      const u32 s0 = std::rotr(w[i - 15], 7) ^ std::rotr(w[i - 15], 18) ^ w[i - 15] >> 3;
      const u32 s1 = std::rotr(w[i - 2], 17) ^ std::rotr(w[i - 2], 19) ^ w[i - 2] >> 10;
      w[i] = w[i - 16] + s0 + w[i - 7] + s1;
    }
    // A copy, not references: the chain must keep its old words until the rounds are over, as they
    // are added to the new ones below.
    auto [a, b, c, d, e, f, g, h] = chain;
    for (int i = 0; i < 64; ++i) {
      const u32 s1 = std::rotr(e, 6) ^ std::rotr(e, 11) ^ std::rotr(e, 25);
      const u32 t1 = h + s1 + ((e & f) ^ (~e & g)) + round_constants[i] + w[i];
      const u32 s0 = std::rotr(a, 2) ^ std::rotr(a, 13) ^ std::rotr(a, 22);
      const u32 t2 = s0 + ((a & b) ^ (a & c) ^ (b & c));
      h = g, g = f, f = e, e = d + t1, d = c, c = b, b = a, a = t1 + t2;
    }
    const Chain added = {a, b, c, d, e, f, g, h};
    for (int i = 0; i < 8; ++i) chain[i] += added[i];
  }
}

// The same with the processor's own instructions, several times as fast.
__attribute__((target("sha,sse4.1"))) void compress_in_hardware(Chain& chain, const u8* bytes, u64 blocks) {
  const auto load = [](const void* from) __attribute__((target("sse4.1"))) {
    return _mm_loadu_si128(static_cast<const __m128i*>(from));
  };
  // Reverses the bytes within each of the four words, as the message is big-endian: the lowest
  // result byte comes from index 3, the next from 2, then 1 and 0.
  const __m128i swap = _mm_set_epi64x(0x0C0D0E0F08090A0B, 0x0405060700010203);
  // The instructions want the words in the orders abef and cdgh, highest first.
  const __m128i cdab = _mm_shuffle_epi32(load(chain.data()), 0xB1);
  const __m128i efgh = _mm_shuffle_epi32(load(chain.data() + 4), 0x1B);
  __m128i abef = _mm_alignr_epi8(cdab, efgh, 8);
  __m128i cdgh = _mm_blend_epi16(efgh, cdab, 0xF0);

  for (; blocks > 0; --blocks, bytes += 64) {
    const __m128i old_abef = abef, old_cdgh = cdgh;
    __m128i w[4];
    // One pass is four rounds. `w` is a ring of the last 16 schedule words: on pass 4, `words` is
    // w[0] with words 0 to 3, and it is overwritten with words 16 to 19.
    for (int i = 0; i < 16; ++i) {
      __m128i& words = w[i & 3];
      if (i < 4) {
        words = _mm_shuffle_epi8(load(bytes + 16 * i), swap);
      } else {
        const __m128i last = w[(i + 3) & 3];
        // The shifted pair supplies the words seven places back, which straddle two vectors. The
        // second message instruction needs them already in the sum, because its later words depend
        // on its earlier ones.
        const __m128i sum =
            _mm_add_epi32(_mm_sha256msg1_epu32(words, w[(i + 1) & 3]), _mm_alignr_epi8(last, w[(i + 2) & 3], 4));
        words = _mm_sha256msg2_epu32(sum, last);
      }
      const __m128i keyed = _mm_add_epi32(words, load(round_constants + 4 * i));
      // Each instruction does two rounds and gives the new abef; the old abef serves as the new
      // cdgh. So the two variables swap roles here, and the second call, with the upper two keyed
      // words moved down, swaps them back.
      cdgh = _mm_sha256rnds2_epu32(cdgh, abef, keyed);
      abef = _mm_sha256rnds2_epu32(abef, cdgh, _mm_shuffle_epi32(keyed, 0x0E));
    }
    abef = _mm_add_epi32(abef, old_abef);
    cdgh = _mm_add_epi32(cdgh, old_cdgh);
  }

  const __m128i feba = _mm_shuffle_epi32(abef, 0x1B);
  const __m128i dchg = _mm_shuffle_epi32(cdgh, 0xB1);
  _mm_storeu_si128(reinterpret_cast<__m128i*>(chain.data()), _mm_blend_epi16(feba, dchg, 0xF0));
  _mm_storeu_si128(reinterpret_cast<__m128i*>(chain.data() + 4), _mm_alignr_epi8(dchg, feba, 8));
}

// Both sets are asked for, as the fast routine uses both. A leaf that the processor does not have
// counts as no.
bool has_instructions() {
  u32 a = 0, b = 0, c = 0, d = 0;
  if (!__get_cpuid(1, &a, &b, &c, &d) || !(c & bit_SSE4_1)) return false;
  return __get_cpuid_count(7, 0, &a, &b, &c, &d) && (b & bit_SHA);
}

void compress(Chain& chain, const u8* bytes, u64 blocks) {
  static const auto chosen = has_instructions() ? compress_in_hardware : compress_plainly;
  chosen(chain, bytes, blocks);
}

}  // namespace

void update(Hasher& hasher, std::span<const u8> bytes) {
  hasher.total += bytes.size();
  if (hasher.waiting > 0) {
    const u64 taken = std::min<u64>(64 - hasher.waiting, bytes.size());
    std::copy_n(bytes.begin(), taken, hasher.block.begin() + hasher.waiting);
    bytes = bytes.subspan(taken);
    hasher.waiting += taken;
    // Still not full, so all of `bytes` has been taken. Otherwise `waiting` is 64 for a moment and
    // is set anew below: 60 waiting and 10 more bytes compress one block and leave 6.
    if (hasher.waiting < 64) return;
    compress(hasher.chain, hasher.block.data(), 1);
  }
  compress(hasher.chain, bytes.data(), bytes.size() / 64);
  hasher.waiting = bytes.size() % 64;
  std::copy(bytes.end() - hasher.waiting, bytes.end(), hasher.block.begin());
}

// Works on its own copy, so a caller can take a digest midway and go on adding to its hasher.
Digest finish(Hasher hasher) {
  // Must be taken before the update below, which counts the padding into `total` too.
  const u64 bits = hasher.total * 8;
  u8 padding[72] = {0x80};
  // Counts the 0x80 byte as well, and brings the length to the end of a block. With 3 waiting it
  // is 53, and 3 + 53 + 8 = 64; with 60 waiting it is 60, which fills two blocks. The most is 64,
  // at 56 waiting, so 72 bytes of padding suffice.
  const u64 zeros = (hasher.waiting < 56 ? 56 : 120) - hasher.waiting;
  for (int i = 0; i < 8; ++i) padding[zeros + i] = static_cast<u8>(bits >> (56 - 8 * i));
  update(hasher, {padding, zeros + 8});

  Digest digest;
  for (int i = 0; i < 32; ++i) digest[i] = static_cast<u8>(hasher.chain[i / 4] >> (24 - 8 * (i % 4)));
  return digest;
}

Digest digest_of(std::span<const u8> bytes) {
  Hasher hasher;
  update(hasher, bytes);
  return finish(hasher);
}

std::string digest_text(const Digest& digest) { return hex_text(digest); }

}  // namespace zq::base::sha256
