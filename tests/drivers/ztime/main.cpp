// Times one image operation alone, from memory to memory, for bench/operations.
//
//     ztime WIDTH HEIGHT OPERATION [NUMBER...] < RGB bytes
//
// Prints the seconds of the second run, when the program has warmed up.
#include "tests/drivers/zt/operations.h"

#include <chrono>
#include <cstdio>
#include <cstdlib>

static int fail(const char *text)
{
    fprintf(stderr, "ztime: %s\n", text);
    return 1;
}

int main(int argc, char **argv)
{
    const Operation *operation = argc > 3 ? findOperation(argv[3]) : nullptr;
    Numbers numbers;
    for (int i = 4; i < argc; ++i)
        numbers.push_back(atof(argv[i]));
    if (!operation || numbers.size() != operation->example.size())
        return fail("usage: ztime WIDTH HEIGHT OPERATION [NUMBER...] < RGB bytes");

    ZovScopedBitmap source;
    if (!zovAllocateBitmap(&source, ZOV_RGB, 1, atoi(argv[1]), atoi(argv[2]))
        || fread(source.data, source.bytesPerLine, source.height, stdin) != size_t(source.height))
        return fail("cannot read the picture");

    std::chrono::duration<double> elapsed{};
    for (int run = 0; run < 2; ++run) {
        ZovScopedBitmap result;
        const auto start = std::chrono::steady_clock::now();
        if (int status = operation->call(&source, &result, nullptr, numbers))
            return fail(zovGetStatusText(status));
        elapsed = std::chrono::steady_clock::now() - start;
    }
    printf("%f\n", elapsed.count());
}
