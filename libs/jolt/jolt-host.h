// Host: one instance of the module with a memory of its own, and what it may call back.
#pragma once

#include <cstdint>
#include <cstring>

#include "jolt-names.h"

// The name is the module's own for whatever stands around it. Addresses inside its memory are 32-bit numbers.
struct Z_a_instance_t {
  Z_a_instance_t();
  virtual ~Z_a_instance_t();
  Z_a_instance_t(const Z_a_instance_t&) = delete;
  Z_a_instance_t& operator=(const Z_a_instance_t&) = delete;

  // `arguments` begin with the object that is called.
  virtual std::uint32_t call(std::uint32_t code, const std::uint32_t* arguments) = 0;

  std::uint8_t* at(std::uint32_t address) { return jolt.w2c_o.data + address; }
  template <class T>
  T get(std::uint32_t address) {
    T value;
    std::memcpy(&value, at(address), sizeof value);
    return value;
  }
  template <class T>
  void put(std::uint32_t address, const T& value) {
    std::memcpy(at(address), &value, sizeof value);
  }

  Z_jolt_instance_t jolt{};
};
