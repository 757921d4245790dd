#include "platform/linux/base/minidump.h"

#include <algorithm>
#include <cerrno>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <elf.h>
#include <fcntl.h>
#include <iterator>
#include <sys/syscall.h>
#include <sys/uio.h>
#include <unistd.h>

// The records are written as they lie in memory: little-endian, aligned to 4 bytes.
namespace {

#pragma pack(push, 4)
struct Location {
    uint32_t size, offset;
};

struct MemoryRange {
    uint64_t address;
    Location bytes;
};

enum StreamType : uint32_t { Threads = 3, Modules = 4, Memory = 5, Exception = 6, SystemInfo = 7, ProcessInfo = 15 };

struct Stream {
    StreamType type;
    Location place;
};

struct Header {
    uint32_t signature, version, streamCount, directoryOffset, checksum, time;
    uint64_t flags;
};

struct ThreadRecord {
    uint32_t id, suspendCount, priorityClass, priority;
    uint64_t environmentBlock;
    MemoryRange stack;
    Location registers;
};

struct ExceptionRecord {
    uint32_t threadId, padding, code, flags;
    uint64_t nested, address;
    uint32_t parameters[32];
    Location registers;
};

struct SystemRecord {
    uint16_t architecture, level, revision;
    uint8_t processorCount, productType;
    uint32_t major, minor, build, system, textOffset, suites;
    uint8_t processor[24];
};

struct ModuleRecord {
    uint64_t address;
    uint32_t size, checksum, time, nameOffset;
    uint32_t version[13];
    Location identity, other;
    uint64_t reserved[2];
};

#if defined(__x86_64__)
constexpr uint16_t architecture = 9;

struct Registers {
    uint64_t home[6];
    uint32_t parts, mxcsr;
    uint16_t segments[6];
    uint32_t flags;
    uint64_t debug[6];
    uint64_t general[17];
    uint8_t floating[512];
    uint8_t vector[464];

    explicit Registers(const mcontext_t &machine)
    {
        memset(static_cast<void *>(this), 0, sizeof *this);
        constexpr int order[] = { REG_RAX, REG_RCX, REG_RDX, REG_RBX, REG_RSP, REG_RBP, REG_RSI, REG_RDI, REG_R8,
            REG_R9, REG_R10, REG_R11, REG_R12, REG_R13, REG_R14, REG_R15, REG_RIP };
        for (int i = 0; i < 17; ++i)
            general[i] = machine.gregs[order[i]];
        segments[0] = uint16_t(machine.gregs[REG_CSGSFS]);
        flags = uint32_t(machine.gregs[REG_EFL]);
        parts = 0x10000B; // control, integer and floating-point registers
        if (machine.fpregs) {
            memcpy(floating, machine.fpregs, sizeof floating);
            mxcsr = machine.fpregs->mxcsr;
        }
    }
    uint64_t stackPointer() const { return general[4]; }
};
static_assert(sizeof(Registers) == 1232);
#elif defined(__aarch64__)
constexpr uint16_t architecture = 12;

struct Registers {
    uint32_t parts, status;
    uint64_t general[31], sp, pc;
    uint8_t rest[640];

    explicit Registers(const mcontext_t &machine)
        : parts(0x400003) // control and integer registers
        , status(uint32_t(machine.pstate))
        , sp(machine.sp)
        , pc(machine.pc)
        , rest{}
    {
        memcpy(general, machine.regs, sizeof general);
    }
    uint64_t stackPointer() const { return sp; }
};
#else
constexpr uint16_t architecture = 0xFFFF;

// The dump then names the signal and the modules only.
struct Registers {
    uint32_t parts = 0;
    explicit Registers(const mcontext_t &) {}
    uint64_t stackPointer() const { return 0; }
};
#endif
#pragma pack(pop)

static_assert(sizeof(ThreadRecord) == 48 && sizeof(ExceptionRecord) == 168);
static_assert(sizeof(SystemRecord) == 56 && sizeof(ModuleRecord) == 108);

constexpr size_t pageSize = 4096;

class DumpFile {
public:
    explicit DumpFile(int descriptor)
        : descriptor(descriptor)
    {
    }

    bool isWhole() const { return !failed; }
    uint32_t end() const { return size; }
    Location since(uint32_t start) const { return { size - start, start }; }

    void writeAt(uint32_t offset, const void *bytes, size_t count)
    {
        failed |= pwrite(descriptor, bytes, count, offset) != ssize_t(count);
    }

    Location append(const void *bytes, size_t count)
    {
        const Location place = { uint32_t(count), size };
        writeAt(size, bytes, count);
        size += (count + 3) & ~3u;
        return place;
    }

    template <class Record>
    Location append(const Record &record)
    {
        return append(&record, sizeof record);
    }

    template <class Record>
    Location appendList(const Record *records, uint32_t count)
    {
        const uint32_t start = append(count).offset;
        append(records, count * sizeof(Record));
        return since(start);
    }

    // Straight through the kernel, which answers with an error where nothing is mapped.
    bool appendMemory(uint64_t address, size_t count)
    {
        if (syscall(SYS_pwrite64, descriptor, address, count, off_t(size)) != long(count))
            return false;
        size += count;
        return true;
    }

    uint32_t appendText(const char *utf8);

private:
    const int descriptor;
    uint32_t size = 0;
    bool failed = false;
};

// As UTF-16 behind its length in bytes.
uint32_t DumpFile::appendText(const char *utf8)
{
    char16_t text[1024];
    uint32_t length = 0;
    for (auto *in = reinterpret_cast<const uint8_t *>(utf8); *in && length + 2 < std::size(text);) {
        uint32_t code = *in++;
        if (code >= 0xC0)
            code &= code >= 0xF0 ? 0x07 : code >= 0xE0 ? 0x0F : 0x1F;
        while ((*in & 0xC0) == 0x80)
            code = code << 6 | (*in++ & 0x3F);
        text[length++] = code > 0xFFFF ? u'?' : char16_t(code);
    }
    text[length] = 0;
    const uint32_t offset = append(length * 2).offset;
    append(text, (length + 1) * 2);
    return offset;
}

bool readOwnMemory(uint64_t address, void *bytes, size_t count)
{
    const iovec to = { bytes, count }, from = { reinterpret_cast<void *>(address), count };
    return syscall(SYS_process_vm_readv, getpid(), &to, 1, &from, 1, 0) == long(count);
}

MemoryRange writeStack(DumpFile &file, uint64_t stackPointer)
{
    constexpr uint64_t redZone = 128, largestStack = 64 * 1024;
    const uint32_t start = file.end();
    uint64_t first = (stackPointer - redZone) & ~(pageSize - 1);
    const uint64_t last = first + largestStack;
    // After an overflow the pointer lies below the stack.
    while (first != last && !file.appendMemory(first, pageSize))
        first += pageSize;
    for (uint64_t page = first + pageSize; first != last && page != last && file.appendMemory(page, pageSize);)
        page += pageSize;
    return { first, file.since(start) };
}

// The build id, by which a debugger knows the right binary.
Location writeIdentity(DumpFile &file, uint64_t base, const Elf64_Ehdr &header)
{
    for (int i = 0; i < header.e_phnum; ++i) {
        Elf64_Phdr segment;
        uint8_t notes[512];
        if (!readOwnMemory(base + header.e_phoff + i * sizeof segment, &segment, sizeof segment)
            || segment.p_type != PT_NOTE)
            continue;
        const size_t size = std::min<size_t>(segment.p_filesz, sizeof notes);
        if (!readOwnMemory(base + segment.p_offset, notes, size))
            continue;
        for (size_t at = 0; at + sizeof(Elf64_Nhdr) <= size;) {
            Elf64_Nhdr note;
            memcpy(&note, notes + at, sizeof note);
            const size_t content = at + sizeof note + ((size_t(note.n_namesz) + 3) & ~size_t(3));
            at = content + ((size_t(note.n_descsz) + 3) & ~size_t(3));
            if (note.n_type == NT_GNU_BUILD_ID && at <= size) {
                const uint32_t start = file.append("LEpB", 4).offset;
                file.append(notes + content, note.n_descsz);
                return { 4 + note.n_descsz, start };
            }
        }
    }
    return {};
}

// The loader's own list is behind a lock that the crashed thread may hold.
template <class Handler>
void forEachMapping(Handler handle)
{
    const int maps = open("/proc/self/maps", O_RDONLY | O_CLOEXEC);
    char chunk[pageSize], line[pageSize];
    size_t length = 0;
    for (ssize_t count; (count = read(maps, chunk, sizeof chunk)) > 0;) {
        for (ssize_t i = 0; i < count; ++i) {
            if (chunk[i] != '\n') {
                line[length] = chunk[i];
                length = std::min(length + 1, sizeof line - 1);
                continue;
            }
            line[length] = 0;
            length = 0;
            // start-end rwxp offset device inode path
            char *next;
            const uint64_t start = strtoull(line, &next, 16);
            const uint64_t end = strtoull(next + 1, &next, 16);
            const uint64_t offset = strtoull(next + 6, &next, 16);
            if (const char *path = strchr(next, '/'))
                handle(start, end, offset, path);
        }
    }
    close(maps);
}

Location writeModules(DumpFile &file)
{
    static ModuleRecord modules[1024];
    static char lastPath[pageSize];
    uint32_t count = 0;
    forEachMapping([&](uint64_t start, uint64_t end, uint64_t offset, const char *path) {
        Elf64_Ehdr header;
        if (count > 0 && strcmp(path, lastPath) == 0) {
            modules[count - 1].size = uint32_t(end - modules[count - 1].address);
        } else if (offset == 0 && count < std::size(modules) && readOwnMemory(start, &header, sizeof header)
            && memcmp(header.e_ident, ELFMAG, SELFMAG) == 0) {
            ModuleRecord &module = modules[count++];
            module.address = start;
            module.size = uint32_t(end - start);
            module.nameOffset = file.appendText(path);
            module.identity = writeIdentity(file, start, header);
            strcpy(lastPath, path);
        }
    });
    return file.appendList(modules, count);
}

Location writeSystemInfo(DumpFile &file)
{
    constexpr uint32_t linuxSystem = 0x8201;
    SystemRecord record = {};
    record.architecture = architecture;
    record.processorCount = uint8_t(std::min(sysconf(_SC_NPROCESSORS_ONLN), 255L));
    record.system = linuxSystem;
    record.textOffset = file.appendText("Linux");
    return file.append(record);
}

} // namespace

bool platform::writeMinidump(const char *path, const CrashState &crash)
{
    const int descriptor = open(path, O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
    if (descriptor < 0)
        return false;
    DumpFile file(descriptor);
    Header header = { 0x504D444D, 0xA793, 0, 0, 0, uint32_t(time(nullptr)), 0 };
    file.append(header);

    const Registers registers(crash.context->uc_mcontext);
    ThreadRecord thread = {};
    thread.id = crash.threadId;
    thread.registers = file.append(registers);
    thread.stack = writeStack(file, registers.stackPointer());

    ExceptionRecord exception = {};
    exception.threadId = thread.id;
    exception.code = crash.signal->si_signo;
    exception.flags = crash.signal->si_code;
    exception.address = reinterpret_cast<uintptr_t>(crash.signal->si_addr);
    exception.registers = thread.registers;

    const uint32_t process[6] = { sizeof process, 1 /* has the id */, uint32_t(getpid()) };
    const Stream streams[] = {
        { SystemInfo, writeSystemInfo(file) },
        { ProcessInfo, file.append(process) },
        { Exception, file.append(exception) },
        { Threads, file.appendList(&thread, 1) },
        { Memory, file.appendList(&thread.stack, 1) },
        { Modules, writeModules(file) },
    };
    header.streamCount = std::size(streams);
    header.directoryOffset = file.append(streams).offset;
    file.writeAt(0, &header, sizeof header);
    return close(descriptor) == 0 && file.isWhole();
}
