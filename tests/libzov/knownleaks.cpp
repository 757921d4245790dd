// The leak sanitizer asks for this. The HEVC encoder loses about a kilobyte with every picture.
extern "C" [[gnu::visibility("default")]] const char *__lsan_default_suppressions()
{
    return "leak:libx265";
}
