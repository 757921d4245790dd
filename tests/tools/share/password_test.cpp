#include "tests/support/testing.h"
#include "tools/share/password.h"
#include "tools/share/rijndael.h"

class PasswordTest : public QObject {
    Q_OBJECT

private slots:
    // FIPS 197, SP 800-38A and the vectors of the Rijndael proposal.
    void publishedVectors()
    {
        const char *const counting = "000102030405060708090a0b0c0d0e0f";
        const char *const key = "2b7e151628aed2a6abf7158809cf4f3c";
        const char *const twoBlocks = "6bc1bee22e409f96e93d7e117393172aae2d8a571e03ac9c9eb76fac45af8e51";
        const struct {
            const char *key;
            int blockSize, mode;
            const char *plain, *cipher;
        } cases[] = {
            { counting, 16, 0, "00112233445566778899aabbccddeeff", "69c4e0d86a7b0430d8cdb78070b4c55a" },
            { "000102030405060708090a0b0c0d0e0f1011121314151617", 16, 0, "00112233445566778899aabbccddeeff",
                "dda97ca4864cdfe06eaf70a0ec0d7191" },
            { "000102030405060708090a0b0c0d0e0f101112131415161718191a1b1c1d1e1f", 16, 0,
                "00112233445566778899aabbccddeeff", "8ea2b7ca516745bfeafc49904b496089" },
            { key, 16, 1, twoBlocks, "7649abac8119b246cee98e9b12e9197d5086cb9b507219ee95db113a917678b2" },
            { key, 16, 2, twoBlocks, "3b3fd92eb72dad20333449f8e83cfb4ac8a64537a0b3a93fcde3cdad9f1ce58b" },
            { key, 24, 0, "3243f6a8885a308d313198a2e03707344a4093822299f31d",
                "b24d275489e82bb8f7375e0d5fcdb1f481757c538b65148a" },
            { key, 32, 0, "3243f6a8885a308d313198a2e03707344a4093822299f31d0082efa98ec4e6c8",
                "7d15479076b69a46ffb3b3beae97ad8313f622f67fedb487de9f06b9ed9c8f19" },
        };
        const QByteArray chain = QByteArray::fromHex(counting).repeated(2);
        for (const auto &c : cases) {
            const QByteArray keyBytes = QByteArray::fromHex(c.key);
            QByteArray data = QByteArray::fromHex(c.plain);
            CRijndael forward;
            QVERIFY(forward.makeKey(keyBytes.constData(), chain.constData(), keyBytes.size(), c.blockSize));
            CRijndael backward = forward;
            forward.encrypt(data.data(), data.data(), data.size(), c.mode);
            QCOMPARE(data.toHex(), c.cipher);
            backward.decrypt(data.data(), data.data(), data.size(), c.mode);
            QCOMPARE(data.toHex(), c.plain);
        }
    }

    void storedForm()
    {
        const struct {
            QString password, comesBack;
            int symbols;
        } cases[] = {
            { "", "", 8 },
            { "two words ", "two words", 26 },
            { "sechzehn Zeichen", "sechzehn Zeichen", 26 },
            { "pâté", "pâté", 26 },
            { "pâté €", "pâté €", 26 },
            { QString(17, 'x'), QString(17, 'x'), 52 },
            { QString(1000, 'y'), QString(1000, 'y'), 1613 },
        };
        for (const auto &c : cases) {
            const QString stored = encryptPassword(c.password);
            QCOMPARE(stored.size(), c.symbols);
            QCOMPARE(decryptPassword(stored), c.comesBack);
            QCOMPARE(decryptPassword(stored.toLower() + "=="), c.comesBack);
        }
        QCOMPARE(decryptPassword('!' + encryptPassword("secret")), "");
    }
};

TEST_CLASS(PasswordTest)
#include "password_test.moc"
