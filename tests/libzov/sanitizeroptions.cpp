// The sanitizers ask for these when they start.

// The HEVC encoder loses about a kilobyte with every picture. LibRaw decodes the planes of a CR3 photo
// in threads that enter their memory in one list without a lock, so now and then a block drops out of it.
extern "C" [[gnu::visibility("default")]] const char *__lsan_default_suppressions()
{
    return "leak:libx265\nleak:crxSetupSubbandData\nleak:crxParamInit";
}

// The tests' pictures are small, and holding back less freed memory makes them a quarter faster.
extern "C" [[gnu::visibility("default")]] const char *__asan_default_options()
{
    return "quarantine_size_mb=16:malloc_context_size=8:allocator_release_to_os_interval_ms=-1";
}
