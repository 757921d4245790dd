// For servers on this machine: one that nobody vouches for.
#pragma once

#include <QProcess>

namespace testing {

// Writes cert.pem and key.pem.
inline bool makeCertificate(const QString &folder)
{
    return QProcess::execute("openssl",
               { "req", "-x509", "-newkey", "ec", "-pkeyopt", "ec_paramgen_curve:P-256", "-nodes", "-subj", "/CN=test",
                   "-addext", "subjectAltName=IP:127.0.0.1", "-keyout", folder + "/key.pem", "-out",
                   folder + "/cert.pem" })
        == 0;
}

} // namespace testing
