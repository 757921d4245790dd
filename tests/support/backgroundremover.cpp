// Stands in for the add-on that finds the background of a picture: it keeps the left half.
#include <functional>
#include <string>
#include <vector>

using MaskReceiver = std::function<void(const unsigned char *mask, int stride, int count)>;

extern "C" __attribute__((visibility("default"))) void remBg(
    const std::wstring &, const unsigned char *, int width, int height, int, int, const MaskReceiver &receive)
{
    const int stride = width + 3;
    std::vector<unsigned char> mask(size_t(stride) * height);
    for (int y = 0; y < height; ++y)
        std::fill_n(mask.begin() + y * stride, width / 2, 255);
    receive(nullptr, stride, 0);
    receive(mask.data(), width - 1, 0);
    receive(mask.data(), stride, int(mask.size()));
}
