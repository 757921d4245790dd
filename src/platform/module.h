// A shared library opened at run time; closed when the object goes.
#pragma once

#include <QString>

namespace platform {

class Module {
public:
    Module() = default;
    ~Module();
    Q_DISABLE_COPY_MOVE(Module)

    bool open(const QString &file);
    // Succeeds only when the process holds the library already, so none of its code runs.
    bool openIfLoaded(const QString &file);
    bool isOpen() const { return handle; }
    void *symbol(const char *name) const;
    void close();

    template <typename Function>
    bool resolve(Function *&function, const char *name) const
    {
        function = reinterpret_cast<Function *>(symbol(name));
        return function;
    }

private:
    void *handle = nullptr;
};

} // namespace platform
