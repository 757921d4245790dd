// A photo and its sidecar are written in turns, here and by other programs: what was set last is to be shown.
#include "items/operations/filewriters.h"
#include "metadata/writing/photometadata.h"
#include "metadata/writing/sidecars.h"
#include "metadata/writing/xmpfields.h"
#include "metadata/xmp/xmpmetadata.h"
#include "metadata/xmp/xmpsupport.h"
#include "tests/items/model/modeltesting.h"

using Texts = QVariantMap;

class NewerTextsTest : public ModelTestBase {
    Q_OBJECT

    static MetadataUpdateOptions &options() { return MyThumbSettings::instance()->metadataOptions; }
    QString photo() const { return folder + "a.jpg"; }
    QString sidecar() const { return folder + "a.xmp"; }

    // As another program does it, which knows the one place alone.
    void setElsewhere(const QString &path, const Texts &texts) const
    {
        EditedMetadata metadata = path == sidecar() ? readSidecarMetadata(path) : readEmbeddedMetadata(path);
        XmpMetadata xmp(metadata.blocks);
        for (auto text = texts.begin(); text != texts.end(); ++text) {
            if (text.key() == "dc.subject")
                xmp.setKeywords(text->toStringList(), {});
            else
                xmp.setValue(text.key(), text->toString());
        }
        QVERIFY(xmp.save(&metadata.blocks));
        const QByteArray packet = metadata.blockData(ZOV_BLOCK_XMP);
        if (path == sidecar())
            QVERIFY(testing::writeFile(path, packet));
        else
            QCOMPARE(writeXmpToFile(path, packet), 0);
    }

    void setHere(const Texts &texts) const
    {
        QVERIFY(writeXmpFields(photo(), texts, options(), XmpAlsoIptc) != Written::Failed);
    }

    QString shown(const char *key) const { return XmpMetadata(readMetadata(photo()).blocks).value(key); }

    // What counts where the sidecar remembers nothing
    struct Rule {
        void step(char who, const QString &value, bool withSidecars)
        {
            const QString shown = this->shown();
            if (who == 'P')
                inPhoto = value;
            if (who == 'S')
                inSidecar = value;
            if (who == 'H' && !withSidecars)
                inPhoto = value;
            if (who == 'H' && (withSidecars || hasSidecar))
                inSidecar = value;
            if (who == 'h' && withSidecars && !hasSidecar)
                inSidecar = shown;
            hasSidecar |= who == 'S' || who == 's' || (withSidecars && (who == 'H' || who == 'h'));
        }
        QString shown() const { return inSidecar.isEmpty() ? inPhoto : inSidecar; }

        QString inPhoto, inSidecar;
        bool hasSidecar = false;
    };

    struct Start {
        const char *photo, *sidecar;
        bool hasSidecar;
    };

    static Texts marked(const QString &value)
    {
        return { { "xmp.Rating", value }, { "dc.title", value }, { "photoshop.City", value } };
    }

    // Answers what was set last. Each step is one letter, as below.
    QString play(const QString &story, const Start &start, Rule *rule)
    {
        makePicture("a.jpg", 16, 16);
        if (*start.photo)
            setElsewhere(photo(), marked(start.photo));
        if (start.hasSidecar)
            setElsewhere(sidecar(), *start.sidecar ? marked(start.sidecar) : Texts{ { "xmp.Nickname", "x" } });
        *rule = { start.photo, start.sidecar, start.hasSidecar };
        QString last = rule->shown();
        for (int i = 0; i < story.size(); ++i) {
            const QChar who = story[i].toUpper();
            const QString value = QString::number(3 + i);
            const Texts change = story[i].isUpper() ? marked(value) : Texts{ { "photoshop.Headline", value } };
            if (who == 'H')
                setHere(change);
            else
                setElsewhere(who == 'P' ? photo() : sidecar(), change);
            rule->step(story[i].toLatin1(), value, options().updateSidecar);
            last = story[i].isUpper() ? value : last;
        }
        return last;
    }

private slots:
    // H, h: the text or another one is set here; P, p: in the photo; S, s: in the sidecar.
    void whatWasSetLastIsShown()
    {
        const Start starts[] = { { "", "", false }, { "1", "", true }, { "", "1", true }, { "1", "2", true } };
        const QString steps = "HhPpSs";
        QStringList spoiled;
        int wrongBefore = 0, wrong = 0;
        for (int number = 0; number < 6 * 6 * 6 * 2; ++number) {
            const QString story = steps.mid(number % 6, 1) + steps[number / 6 % 6] + steps[number / 36 % 6];
            if (std::count_if(story.begin(), story.end(), [](QChar who) { return who.isUpper(); }) < 2)
                continue;
            for (const Start &start : starts) {
                reset();
                options().updateSidecar = number >= 6 * 6 * 6;
                Rule rule;
                const QString last = play(story, start, &rule);
                const bool wasRight = rule.shown() == last;
                wrongBefore += !wasRight;
                const QString now = shown("xmp.Rating") + shown("dc.title") + shown("photoshop.City");
                const bool isRight = now == last + last + last;
                wrong += !isRight;
                if (wasRight && !isRight)
                    spoiled.append(QString("%1 %2 %3: %4").arg(number).arg(story, start.photo, now));
            }
        }
        QVERIFY2(spoiled.isEmpty(), qPrintable(spoiled.join('\n')));
        QVERIFY2(wrong < wrongBefore * 2 / 3, qPrintable(QString("%1 of %2").arg(wrong).arg(wrongBefore)));
    }
};

TEST_CLASS(NewerTextsTest)
#include "newertexts_test.moc"
