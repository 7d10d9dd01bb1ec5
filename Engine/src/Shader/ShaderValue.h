#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstring>
#include <initializer_list>
#include <map>
#include <span>
#include <string>
#include <vector>

#include "Utils/Linalg.h"

namespace zadaradud {

// One uniform value: a number, a vector, a matrix column by column, or an array, all of them floats.
// Up to 16 floats, which is every value but the arrays, need no memory of their own.
class ShaderValue {
 public:
  ShaderValue() = default;
  ShaderValue(float value) : ShaderValue({value}) {}
  ShaderValue(std::initializer_list<float> values) { Assign({values.begin(), values.size()}); }
  explicit ShaderValue(std::span<const float> values) { Assign(values); }
  ShaderValue(const float* values, std::size_t count) { Assign({values, count}); }
  template <int N>
  ShaderValue(const linalg::Matrix<float, N, 1>& v) : ShaderValue(v.data, N) {}

  static ShaderValue fromMatrix(const Matrix4d& m) { return {m.Cast<float>().data, 16}; }
  static ShaderValue fromMatrix(const Matrix3d& m) { return {m.Cast<float>().data, 9}; }

  void Assign(std::span<const float> values) {
    if (values.size() > inline_.size())
      heap_.assign(values.begin(), values.end());
    else
      std::copy(values.begin(), values.end(), inline_.begin());
    size_ = values.size();
  }

  // To where a shader reads it. Matrices are copied most, and a copy of known size is several times as fast.
  void CopyTo(void* to) const {
    if (size_ == 16)
      std::memcpy(to, inline_.data(), 16 * sizeof(float));
    else
      std::memcpy(to, data(), size_ * sizeof(float));
  }

  template <class T, int Rows, int Cols>
  void Assign(const linalg::Matrix<T, Rows, Cols>& m) {
    static_assert(Rows * Cols <= 16);
    size_ = Rows * Cols;
    for (std::size_t i = 0; i < size_; ++i) inline_[i] = static_cast<float>(m[i]);
  }

  std::size_t size() const { return size_; }
  bool empty() const { return size_ == 0; }
  float* data() { return size_ > inline_.size() ? heap_.data() : inline_.data(); }
  const float* data() const { return size_ > inline_.size() ? heap_.data() : inline_.data(); }
  float& operator[](std::size_t i) { return data()[i]; }
  float operator[](std::size_t i) const { return data()[i]; }
  std::span<const float> values() const { return {data(), size_}; }

  friend bool operator==(const ShaderValue& a, const ShaderValue& b) {
    return std::ranges::equal(a.values(), b.values());
  }

 private:
  std::array<float, 16> inline_{};
  std::vector<float> heap_;
  std::size_t size_ = 0;
};

// Uniform values by name, visited in name order.
using ShaderValueMap = std::map<std::string, ShaderValue, std::less<>>;

}  // namespace zadaradud
