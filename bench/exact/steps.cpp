// The loops of engine/numeric/kernels.wat in plain C++, to measure against: runs a memory image with step records.
#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <vector>

struct Step {
  int32_t kind, x, y, z, length, times, stepX, stepY, stepZ, low, lowCount, high, highCount, cells, exponent, free;
};

static char* memory;
static double* at(uint32_t address) { return reinterpret_cast<double*>(memory + address); }

template <int KIND>
static void loops(const Step& s) {
  const int32_t* high = reinterpret_cast<int32_t*>(memory + uint32_t(s.high));
  const int32_t* low = reinterpret_cast<int32_t*>(memory + uint32_t(s.low));
  for (int h = 0; h < 3 * s.highCount; h += 3) {
    for (int l = 0; l < 3 * s.lowCount; l += 3) {
      const double* x = at(s.x + high[h] + low[l]);
      const double* y = at(s.y + high[h + 1] + low[l + 1]);
      double* __restrict z = at(s.z + high[h + 2] + low[l + 2]);
      for (int k = 0; k < s.times; k++) {
        const int n = s.length;
        if (KIND == 0) for (int i = 0; i < n; i++) z[i] += x[i] * y[i];
        if (KIND == 1) for (int i = 0; i < n; i++) z[i] += x[i] * *y;
        if (KIND >= 2) {
          double sum = 0;
          if (KIND == 2) for (int i = 0; i < n; i++) sum += x[i] * y[i];
          if (KIND == 3) for (int i = 0; i < n; i++) sum += x[i];
          *z += KIND == 3 ? sum * *y : sum;
        }
        x += s.stepX / 8;
        y += s.stepY / 8;
        z += s.stepZ / 8;
      }
    }
  }
}

static void run(const Step* step, const Step* end) {
  for (; step < end; step++) {
    double* z = at(step->z);
    if (step->kind & 16) std::fill(z, z + step->cells, 0.0);
    switch (step->kind & 15) {
      case 0: case 7: case 8: loops<0>(*step); break;
      case 3: loops<3>(*step); break;
      case 2: case 6: loops<2>(*step); break;
      default: loops<1>(*step);
    }
    if (!step->exponent) continue;
    double sum = 0;
    for (int i = 0; i < step->cells; i++) sum += z[i];
    const int exponent = sum > 0 ? std::ilogb(sum) : 0;
    const bool far = std::abs(exponent) >= 100;
    if (far) for (int i = 0; i < step->cells; i++) z[i] = std::ldexp(z[i], -exponent);
    *reinterpret_cast<int32_t*>(memory + uint32_t(step->exponent)) = far ? exponent : 0;
  }
}

// Arguments: image file, address of the first step, of the end, of the marginals, their number, milliseconds to repeat.
int main(int, char** argument) {
  std::FILE* file = std::fopen(argument[1], "rb");
  std::fseek(file, 0, SEEK_END);
  const long bytes = std::ftell(file);
  std::rewind(file);
  memory = static_cast<char*>(std::aligned_alloc(64, (bytes + 63) / 64 * 64));
  if (std::fread(memory, 1, bytes, file) != size_t(bytes)) return 1;
  const Step* first = reinterpret_cast<Step*>(memory + std::atoll(argument[2]));
  const Step* end = reinterpret_cast<Step*>(memory + std::atoll(argument[3]));
  const double* marginals = at(std::atoll(argument[4]));
  const int count = std::atoi(argument[5]);
  const std::vector<double> expected(marginals, marginals + count);
  std::vector<double> times;
  for (double total = 0; times.size() < 31 || total < std::atof(argument[6]); total += times.back()) {
    const auto start = std::chrono::steady_clock::now();
    run(first, end);
    times.push_back(std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
  }
  double difference = 0;
  for (int i = 0; i < count; i++) difference = std::max(difference, std::abs(marginals[i] - expected[i]));
  std::sort(times.begin(), times.end());
  std::printf("{\"ms\":%.4f,\"difference\":%.3g}\n", times[times.size() / 2], difference);
}
