// With VISTORIA_TRANSITIONS naming a folder, the time of each transition at 1920 x 1080 is printed, and pictures of
// its steps are left there.
#include "tests/image/testimages.h"
#include "tools/slideshow/pixmapitem.h"
#include "tools/slideshow/transitions.h"

#include <QElapsedTimer>
#include <QGraphicsScene>
#include <QGraphicsView>

using namespace testing;

class TransitionsTest : public QObject {
    Q_OBJECT

    static QPixmap plain(const QColor &color)
    {
        QPixmap pixmap(400, 200);
        pixmap.fill(color);
        return pixmap;
    }

    static QImage painted(int transition, const QPixmap &current, const QPixmap &next, double progress)
    {
        QImage image(current.size(), QImage::Format_RGB32);
        image.fill(Qt::black);
        QPainter painter(&image);
        painter.setRenderHint(QPainter::Antialiasing);
        paintTransition(&painter, transition, current, next, current.size(), progress);
        return image;
    }

    // The share of the next picture, which is red.
    static double redness(const QImage &image)
    {
        const QImage pixel = image.scaled(1, 1, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        return qRed(pixel.pixel(0, 0)) / 255.0;
    }

private slots:
    void eachLeadsFromOneToTheOther()
    {
        const QPixmap current = plain(Qt::blue), next = plain(Qt::red);
        QCOMPARE(transitionCount(), 56);
        for (int transition = 1; transition <= transitionCount(); ++transition) {
            const QByteArray name = transitionName(transition);
            const bool shrinks = name.startsWith("Shrink");
            double before = -0.01;
            for (const double progress : { 0.0, 0.001, 0.25, 0.5, 0.75, 1.0 }) {
                const double share = redness(painted(transition, current, next, progress));
                const QByteArray place = name + " at " + QByteArray::number(progress);
                QVERIFY2(shrinks || share >= before - 0.01, place);
                if (progress < 0.01)
                    QVERIFY2(shrinks == (share > 0.05), place);
                if (progress == 0.5)
                    QVERIFY2(share > 0.1 && (shrinks || share < 0.95), place);
                if (progress == 1)
                    QVERIFY2(share > 0.99, place);
                before = share;
            }
        }
    }

    void nothingIsDisplaced()
    {
        const QPixmap current = QPixmap::fromImage(noise(400, 200)), next = QPixmap::fromImage(quadrants(400, 200));
        for (int transition = 1; transition <= transitionCount(); ++transition) {
            QVERIFY2(painted(transition, current, next, 1) == next.toImage().convertToFormat(QImage::Format_RGB32),
                transitionName(transition));
            if (!QByteArray(transitionName(transition)).startsWith("Shrink"))
                QVERIFY2(
                    painted(transition, current, next, 0) == current.toImage().convertToFormat(QImage::Format_RGB32),
                    transitionName(transition));
        }
    }

    void takesItsTime()
    {
        PixmapItem item;
        QSignalSpy finished(&item, &PixmapItem::finished);
        item.setNextPixmap(plain(Qt::blue), FadingTransition, 300);
        QCOMPARE(finished.count(), 1); // there was nothing to come from
        QElapsedTimer clock;
        clock.start();
        item.setNextPixmap(plain(Qt::red), FadingTransition, 300);
        QCOMPARE(finished.count(), 1);
        QVERIFY(finished.wait(patienceMs));
        QVERIFY(clock.elapsed() >= 290);
        item.setNextPixmap(QPixmap(), NoTransition, 300);
        QVERIFY(finished.wait(patienceMs));
        QVERIFY(item.boundingRect().isEmpty());
    }

    void speed()
    {
        const QString folder = qEnvironmentVariable("VISTORIA_TRANSITIONS");
        if (folder.isEmpty())
            QSKIP("only on demand");
        QGraphicsScene scene;
        const QPixmap pictures[] = { QPixmap::fromImage(quadrants(1920, 1080)), QPixmap::fromImage(noise(1920, 1080)) };
        for (int transition = 1; transition <= transitionCount(); ++transition) {
            QElapsedTimer clock;
            qint64 slowest = 0, sum = 0;
            QImage strip(5 * 384, 216, QImage::Format_RGB32);
            QPainter onStrip(&strip);
            for (int step = 0; step < 20; ++step) {
                clock.start();
                const QImage frame = painted(transition, pictures[1], pictures[0], step / 20.0 + 0.025);
                slowest = qMax(slowest, clock.nsecsElapsed());
                sum += clock.nsecsElapsed();
                if (step % 4 == 1)
                    onStrip.drawImage(QRect(step / 4 * 384, 0, 384, 216), frame);
            }
            strip.save(QString("%1/%2.png").arg(folder).arg(transition, 2, 10, QChar('0')));
            qInfo(
                "%2d %-26s %5.1f ms, at most %5.1f", transition, transitionName(transition), sum / 20e6, slowest / 1e6);
        }
    }
};

TEST_CLASS(TransitionsTest)
#include "transitions_test.moc"
