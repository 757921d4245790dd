/*
 * Checks which steps BitmapViewProcess leaves on the undo stack and which bitmap it leaves in the
 * view. The tests share one view and one stack; init clears the stack and loads a fresh bitmap
 * before each. A temporary process ends with its statement and a successful one leaves its step
 * there, while a named one can be committed, undone or cancelled first.
 */
#include "views/edit/bitmapviewprocess.h"

#include "image/zovfrontend.h"
#include "libzov/ops/zovops.h"
#include "tests/image/testimages.h"
#include "views/edit/bitmapprocesses.h"
#include "views/picture/mybitmapview.h"

using namespace testing;

class BitmapViewProcessTest : public QObject {
    Q_OBJECT

    MyBitmapView view;
    BitmapUndoStack stack;
    ZovBitmapProcess negative{ zovNegate };

private slots:
    void initTestCase()
    {
        startImageLibrary();
        stack.view = &view;
        stack.setUndoLimit(5);
    }

    void init()
    {
        stack.clear();
        view.setBitmap(QString("image"), Bitmap::fromImage(quadrants(8, 4)), ZovFileInfo());
    }

    void previewsMakeOneStepAndFailuresNone()
    {
        ZovBitmapProcess failing([](auto...) { return ZOV_BAD_ARGUMENT; });
        QVERIFY(!BitmapViewProcess(&view, &stack).apply(failing));
        QCOMPARE(stack.count(), 0);
        {
            BitmapViewProcess edit(&view, &stack);
            QVERIFY(edit.apply(negative) && edit.apply(negative));
        }
        QCOMPARE(stack.count(), 1);
        // Two negatives laid over each other would give the first colour back, so the second
        // preview has started from the bitmap before the edit.
        QCOMPARE(view.bitmap().toImage().pixelColor(0, 0), QColor(Qt::cyan));
    }

    void cancelGoesBackEvenOnAFullStack()
    {
        // The stack holds five steps and is full here. Two own steps push older ones out, seven
        // even push out the edit's own first ones, so cancel can't rely on undoing its way back.
        for (const int ownSteps : { 0, 2, 7 }) {
            for (int i = 0; i < 5; ++i)
                BitmapViewProcess(&view, &stack).apply(negative);
            const Bitmap before = view.bitmap();
            BitmapViewProcess edit(&view, &stack);
            for (int i = 0; i < ownSteps; ++i) {
                edit.apply(negative);
                edit.commitStep();
            }
            edit.apply(negative);
            edit.cancel();
            QVERIFY(view.bitmap() == before);
            QVERIFY(!stack.canRedo());
        }
    }

    void undoStopsAtTheEditsOwnSteps()
    {
        BitmapViewProcess(&view, &stack).apply(negative);
        BitmapViewProcess edit(&view, &stack);
        edit.apply(negative);
        edit.commitStep();
        QVERIFY(edit.undoStep());
        // The step at index 1 belongs to the edit before and must stay.
        QVERIFY(!edit.undoStep());
        QCOMPARE(stack.index(), 1);
    }
};

TEST_CLASS(BitmapViewProcessTest)
#include "bitmapviewprocess_test.moc"
