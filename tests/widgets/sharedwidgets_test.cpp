/*
 * Drives the shared input fields, menus, popups and dialog helpers with simulated keys, clicks and
 * timers, then checks the values, texts and geometry that come out. Calls that open a modal dialog
 * block until it closes, so the tests queue the reaction first, with testing::whenShown() or a
 * single-shot timer, and make the call afterwards. Widgets are built anew in each test, but
 * settings and correction entries live in singletons. Within rememberedAnswers() the steps
 * therefore build on what the earlier ones stored.
 */
#include "core/appsettings.h"
#include "core/autocorrectmanager.h"
#include "core/unsavedwork.h"
#include "tests/support/dialogs.h"
#include "tests/support/testing.h"
#include "tools/create/dlgwebcapture.h"
#include "views/edit/cropsize.h"
#include "views/edit/dlgsizeedit.h"
#include "widgets/colors/colorpickerpopup.h"
#include "widgets/colors/mycolorbutton.h"
#include "widgets/colors/qtcolorpicker.h"
#include "widgets/diskanswer.h"
#include "widgets/dlghistorylist.h"
#include "widgets/dlgmessage.h"
#include "widgets/elidedlabel.h"
#include "widgets/fields/autocorrectedits.h"
#include "widgets/fields/decimalspinbox.h"
#include "widgets/fields/languagecombobox.h"
#include "widgets/fields/myfixedcombobox.h"
#include "widgets/fields/mytreeviewcombobox.h"
#include "widgets/flowlayout.h"
#include "widgets/modelmenu.h"
#include "widgets/mytooltip.h"
#include "widgets/notice.h"
#include "widgets/openlists.h"
#include "widgets/readerthread.h"
#include "widgets/threadprogress.h"

#include <QScreen>
#include <QScrollBar>
#include <QShortcut>
#include <QStandardItemModel>

class SharedWidgetsTest : public QObject {
    Q_OBJECT

    static void tickAndPress(QMessageBox::StandardButton button)
    {
        // Has to run before the call that opens the box, because that call doesn't return until a
        // button is pressed. The tick is set before the click, since the click ends the box.
        testing::whenShown<QMessageBox>(qApp, [button](QMessageBox *box) {
            box->checkBox()->setChecked(true);
            box->button(button)->click();
        });
    }

    // Ten rows; the first has a child.
    static void fillTree(QStandardItemModel &model)
    {
        // Each row's text is its own number, so typing "3" in a view finds row 3.
        for (int row = 0; row < 10; ++row)
            model.appendRow(new QStandardItem(QString::number(row)));
        model.item(0)->appendRow(new QStandardItem("child"));
        for (QStandardItem *item : { model.item(0), model.item(0)->child(0) })
            item->setCheckable(false);
    }

private slots:
    // People copy numbers from web pages and type on keypads, in every country.
    void decimalSigns()
    {
        // Of two different signs the last one is the decimal sign and the earlier one only groups
        // digits: "1.234,5" and "1,234.5" are both 1234.5. A single sign counts as decimal, be it
        // a point or a comma. Digits beyond the four decimals must not make the input invalid:
        // 52.516349999 gives 52.5163.
        const struct {
            const char *typed;
            double value;
        } cases[] = {
            { "52.5163", 52.5163 },
            { "52,5163", 52.5163 },
            { "1.234,5", 1234.5 },
            { "1,234.5", 1234.5 },
            { "-8.25", -8.25 },
            { "52.516349999", 52.5163 },
            { "7", 7 },
        };
        // The result must not depend on the locale, even where it writes numbers with other digits
        // and signs than those typed here, as Arabic in Egypt does.
        for (const QLocale &locale :
            { QLocale(QLocale::German), QLocale(QLocale::English), QLocale("ar_EG"), QLocale::c() }) {
            DecimalSpinBox box;
            box.setLocale(locale);
            box.setRange(-5000, 5000);
            box.setDecimals(4);
            box.setSuffix(" in.");
            auto *line = box.findChild<QLineEdit *>();
            for (const auto &c : cases) {
                for (bool pasted : { false, true }) {
                    // No case expects 1, so an input that was ignored shows up as a wrong value.
                    // Selecting all makes the new text replace the old one; the suffix is not part
                    // of the selection.
                    box.setValue(1);
                    box.selectAll();
                    // Pasting brings the whole text in one step, while typing passes through
                    // unfinished states such as "1." and "1.234,", which must be let through as
                    // well.
                    if (pasted)
                        line->insert(c.typed);
                    else
                        QTest::keyClicks(line, c.typed);
                    box.interpretText();
                    QCOMPARE(box.value(), c.value);
                }
            }
        }
    }

    void rememberedAnswers()
    {
        tickAndPress(QMessageBox::No);
        // Just one answer is queued for two calls. The second has to return the remembered refusal
        // by itself, or it would wait for a click that nobody makes. No is reported as Cancel.
        for (int time = 0; time < 2; ++time)
            QCOMPARE(DlgMessage::ask(nullptr, "t", "text", DlgMessage::OverwriteFile, DlgMessage::YesNo),
                int(QMessageBox::Cancel));
        // showAgain is a set of bits, one for each question that is no longer asked, so here it
        // equals the single flag.
        QCOMPARE(AppSettings::instance()->showAgain, uint(DlgMessage::OverwriteFile));
        // The second call answered without asking but left a notice open, which repeats the
        // question's text. Its last button takes the answer back and clears the bit.
        const auto *notice = qobject_cast<QMessageBox *>(QApplication::activeModalWidget());
        QVERIFY(notice && notice->text().startsWith("text"));
        notice->buttons().last()->click(); // ask again
        QCOMPARE(AppSettings::instance()->showAgain, 0u);

        tickAndPress(QMessageBox::No);
        // confirm() doesn't remember a refusal: despite the tick the bits stay 0, and the question
        // comes up again in the next step.
        QCOMPARE(DlgMessage::confirm(nullptr, "t", "text", DlgMessage::Quit), int(QMessageBox::Cancel));
        QCOMPARE(AppSettings::instance()->showAgain, 0u);
        tickAndPress(QMessageBox::Yes);
        // Consent is remembered. The first round is answered by the queued click, the second
        // returns Ok without a box.
        for (int time = 0; time < 2; ++time)
            QCOMPARE(DlgMessage::confirm(nullptr, "t", "text", DlgMessage::Quit), int(QMessageBox::Ok));

        // What was refused for good by ask() is asked again here.
        tickAndPress(QMessageBox::Yes);
        for (int time = 0; time < 2; ++time)
            QCOMPARE(DlgMessage::confirm(nullptr, "t", "text", DlgMessage::OverwriteFile), int(QMessageBox::Ok));
    }

    void messagesOutliveTheirWindowAndShowNamesAsTheyAre()
    {
        // Created with new because it is deleted while its message box is still open. askUser()
        // must survive that and return Cancel.
        auto *window = new QWidget;
        testing::whenShown<QMessageBox>(qApp, [window](QMessageBox *box) {
            // With plain text the "<b>" in the message is shown as typed instead of turning into
            // bold type. The label is found by the object name that Qt gives it.
            QCOMPARE(box->findChild<QLabel *>("qt_msgbox_label")->textFormat(), Qt::PlainText);
            delete window;
        });
        QCOMPARE(askUser(window, "t", "<b>x"), QMessageBox::Cancel);
    }

    void typingReplacesAProposedTextAndReturnTakesIt()
    {
        const auto name = [] { return DlgHistoryList::askName(nullptr, { "WebMail" }); };
        const auto address = [] {
            // Stored again before each run, so every address case starts from the same proposal,
            // whatever an earlier run left behind.
            AppSettings::instance()->settings().setValue("WebCapture/url", "WebMail");
            QString url;
            int width = 0;
            runWebCaptureDialog(nullptr, url, width);
            return url;
        };
        // With nothing typed, Return takes the proposal. "Web" is the beginning of "WebMail" and
        // must stay "Web" instead of being completed to it. "News" must replace the proposal, not
        // be added to it.
        const struct {
            std::function<QString()> ask;
            const char *typed, *answer;
        } cases[] = { { name, "", "WebMail" }, { name, "Web", "Web" }, { name, "News", "News" },
            { address, "", "WebMail" }, { address, "News", "News" }, { address, "WebMail", "WebMail" } };
        for (const auto &c : cases) {
            testing::whenShown<QDialog>(qApp, [&c](const QDialog *dialog) {
                auto *field = dialog->findChild<QComboBox *>();
                QTest::keyClicks(field, c.typed);
                QTest::keyClick(field, Qt::Key_Return);
            });
            QCOMPARE(c.ask(), c.answer);
        }
    }

    void workGoesOnWhenTheDisplayIsLost()
    {
        std::atomic<bool> saved = false;
        const std::unique_ptr<QThread> save(QThread::create([&saved] {
            // Long enough that the thread is still running when the timer below fires.
            QThread::msleep(100);
            saved = true;
        }));
        bool savedInTime = false;
        // Runs inside the event loop of execThreadWithProgress(). savedInTime can only become true
        // if finishThreadsWithProgress() waits for the thread to end: had it returned at once,
        // saved would still be false.
        QTimer::singleShot(0, this, [&] {
            finishThreadsWithProgress(testing::patienceMs);
            savedInTime = saved;
        });
        execThreadWithProgress(save.get(), nullptr);
        QVERIFY(savedInTime);
    }

    void nobodyHasToWaitForADisk()
    {
        QCOMPARE(askDisk([] { return 7; }), std::optional<int>(7));
        // The semaphores are shared by pointer and copied into the task, because the task goes on
        // after askDiskForMany() has returned and must not refer to locals of this test.
        const auto isBack = std::make_shared<QSemaphore>();
        const auto answered = std::make_shared<QSemaphore>();
        // Clicking the button gives up the waiting, while the task is still blocked in acquire().
        testing::whenShown<QDialog>(qApp, [](QDialog *window) { window->findChild<QPushButton *>()->click(); });
        const auto ask = [=](LongWork &work) {
            isBack->acquire();
            answered->release(work.stop ? 1 : 0);
            return 7;
        };
        // The call comes back empty although the task hasn't finished. Only then is the task let
        // go; it must find its stop flag set, for otherwise it releases 0 and tryAcquire() fails
        // after 20 seconds.
        QVERIFY(!askDiskForMany(QString(), ask));
        isBack->release();
        QVERIFY(answered->tryAcquire(1, 20000));
    }

    void aLogoutIsRefusedOnlyDuringWorkThatChangesFiles()
    {
        // Ends only when told to stop, so the progress dialog surely appears and stays until it is
        // cancelled.
        const auto workUntilStopped = [](LongWork &work) {
            while (!work.stop)
                QThread::msleep(5);
        };
        for (const bool changesFiles : { true, false }) {
            testing::whenShown<MyProgressThreadDialog>(qApp, [=](MyProgressThreadDialog *dialog) {
                QCOMPARE(UnsavedWork::runs(), changesFiles);
                dialog->cancelButton->click();
                QVERIFY(!UnsavedWork::exists()); // though a disk may keep it from ending
            });
            // Both functions take the same arguments and return false for work that was cancelled.
            // They differ in whether UnsavedWork counts the work as running.
            QVERIFY(!(changesFiles ? runLongWork : runLongReading)(QString(), workUntilStopped));
        }
    }

    void languages()
    {
        QTemporaryDir dir;
        // The files are empty, so the list has to come from their names.
        for (const char *code : { "xx", "de", "pt", "pt_PT", "fr" })
            testing::writeFile(dir.filePath(QString("lumora_%1.qm").arg(code)), "");
        LanguageComboBox box;
        box.fillLanguages("de", dir.path());
        QStringList codes;
        for (int i = 0; i < box.count(); ++i)
            codes.append(box.itemData(i).toString());
        // The first entry has an empty code, and English is listed without a file. "pt" has a file
        // but gets no entry beside "pt_PT". French comes before German, as by name and not by
        // code, and the unknown "xx" is last.
        QCOMPARE(codes.join(','), ",en,fr,de,pt_PT,xx");
        QCOMPARE(box.currentText(), "German (German)");

        LanguageComboBox onlyEnglish;
        // The folder doesn't exist, so English is the one choice and the box is disabled.
        // currentLanguage() still returns "de", so a caller that stores it doesn't lose the user's
        // setting.
        onlyEnglish.fillLanguages("de", dir.filePath("nowhere"));
        QVERIFY(!onlyEnglish.isEnabled() && onlyEnglish.currentText() == "English");
        QCOMPARE(onlyEnglish.currentLanguage(), "de");
    }

    void autoCorrection()
    {
        AutoCorrectManager::instance()->setEntries({ { "ny", "New York" }, { "smith", "John Smith" } });
        // Letter case is ignored, so "NY" matches "ny". A cursor inside the word, as at 1 in "ny
        // trip", holds the correction back, and so does the space at the end of "ny ". At 5 in "a
        // ny trip" the cursor is past the word, which is replaced.
        const struct {
            const char *typed;
            int cursor;
            const char *expected;
        } cases[] = {
            { "in NY", 5, "in New York" },
            { "ny ", 3, "ny " },
            { "a ny trip", 5, "a New York trip" },
            { "ny trip", 1, "ny trip" },
            { "smith", 5, "John Smith" },
        };
        for (const auto &c : cases) {
            AutoCorrectLineEdit edit;
            edit.setText(c.typed);
            edit.setCursorPosition(c.cursor);
            // The second pass must change nothing: "John Smith" contains "smith" again and would
            // otherwise grow to "John John Smith".
            for (int pass = 0; pass < 2; ++pass)
                edit.onTimer();
            QCOMPARE(edit.text(), c.expected);
        }

        AutoCorrectComboBox combo;
        combo.setEditText("/photos/Ny/smith (any) ");
        // Position 8 is right after "/photos/", before the first replaced word, so it must still
        // be 8 at the end. "any" contains "ny" but isn't that word and stays, as does the space at
        // the end.
        combo.lineEdit()->setCursorPosition(8);
        // Here the combo box's own timer has to do the work; the direct call after it checks that
        // another pass leaves the result alone.
        QTRY_COMPARE(combo.currentText(), "/photos/New York/John Smith (any) ");
        combo.onTimer();
        QCOMPARE(combo.currentText(), "/photos/New York/John Smith (any) ");
        QCOMPARE(combo.lineEdit()->cursorPosition(), 8);
    }

    void modelMenuReportsOnce()
    {
        QStandardItemModel model;
        fillTree(model);
        ModelMenu menu;
        menu.setModel(&model);
        menu.setShowParentItem(true);
        QSignalSpy activated(&menu, &ModelMenu::activated);
        // Opening the menu a second time must neither double its rows nor connect anything twice,
        // so each round adds exactly one signal.
        for (int time = 1; time <= 2; ++time) {
            menu.popup(QPoint(10, 10));
            QCOMPARE(menu.actions().size(), model.rowCount());
            QMenu *submenu = menu.actions().first()->menu();
            // A submenu is filled only when it is opened. It then has two entries for one child,
            // because setShowParentItem() puts the branch itself in the list too.
            QVERIFY(submenu->isEmpty());
            menu.setActiveAction(submenu->menuAction());
            QTRY_VERIFY(submenu->isVisible());
            QCOMPARE(submenu->actions().size(), 2);
            submenu->setActiveAction(submenu->actions().last());
            QTest::keyClick(submenu, Qt::Key_Return);
            QCOMPARE(activated.size(), time);
            QCOMPARE(activated.last()[0].toModelIndex().data().toString(), "child");
        }
        // After two openings there is still a single submenu, so they don't pile up in the menu.
        QCOMPARE(menu.findChildren<QMenu *>().size(), 1);
    }

    void escapeClosesAnOpenListAndNoMore()
    {
        keepEscapeForOpenLists();
        QWidget window;
        QComboBox combo(&window);
        combo.addItems({ "1", "2" });
        int closed = 0;
        // Stands for a window that closes on Escape. While the list is open the key belongs to the
        // list, and the count must stay 0; the next Escape reaches the shortcut.
        connect(new QShortcut(Qt::Key_Escape, &window), &QShortcut::activated, [&] { ++closed; });
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window, testing::patienceMs));
        combo.showPopup();
        QTest::keyClick(combo.view(), Qt::Key_Escape);
        QVERIFY(!combo.view()->isVisible());
        QCOMPARE(closed, 0);
        QTest::keyClick(&window, Qt::Key_Escape);
        QCOMPARE(closed, 1);
    }

    void openListShowsWholeTextsOnTheScreen()
    {
        MyFixedComboBox combo;
        combo.setEditable(true);
        const QRect free = combo.screen()->availableGeometry();
        // Near the right edge of the screen, so a list wider than the 80 pixels of the box has to
        // move left to stay visible.
        combo.setGeometry(free.right() - 100, free.top() + 50, 80, 30);
        combo.show();
        // Adds one row more than the list shows at once. That forces the vertical scroll bar,
        // whose width must be added to that of the texts.
        while (combo.count() <= combo.maxVisibleItems())
            combo.addItem("{Filename}");
        for (const int length : { 30, 1000 }) {
            combo.setItemText(combo.count() - 1, QString(length, 'm'));
            combo.showPopup();
            const QAbstractItemView *view = combo.view();
            QVERIFY(view->verticalScrollBar()->isVisible());
            QVERIFY(free.contains(view->window()->geometry()));
            // Thirty letters must fit completely; a thousand can't, and there the list has to stop
            // at the screen's size.
            QCOMPARE(view->viewport()->width() >= view->sizeHintForColumn(0), length == 30);
            combo.hidePopup();
        }
    }

    void treeComboStaysOpenForABranch()
    {
        QStandardItemModel model;
        fillTree(model);
        MyTreeViewComboBox combo;
        combo.setModel(&model);
        combo.setTreeView();
        combo.show();
        combo.showPopup();
        QAbstractItemView *view = combo.view();
        const QModelIndex branch = model.index(0, 0), child = model.index(0, 0, branch);
        // Eight pixels to the left of the branch's own area is its expander. A click there opens
        // the branch and must not choose it or close the list.
        QTest::mouseClick(view->viewport(), Qt::LeftButton, {}, view->visualRect(branch).topLeft() + QPoint(-8, 8));
        QVERIFY(view->isVisible() && view->visualRect(child).isValid());
        view->setCurrentIndex(child);
        QTest::keyClick(view, Qt::Key_Return);
        QCOMPARE(combo.currentModelIndex(), child);

        // The mouse passes others on its way out.
        combo.showPopup();
        view->setCurrentIndex(model.index(2, 0));
        QTest::keyClick(view, Qt::Key_Escape);
        QCoreApplication::processEvents();
        // The highlight was on row 2 when Escape closed the list. A key on the closed box must not
        // go on from there; the choice is still the child.
        QTest::keyClick(&combo, Qt::Key_Down);
        QCOMPARE(combo.currentModelIndex(), child);
        combo.showPopup();
        // Unlike the click on the expander, one on the branch itself chooses it.
        QTest::mouseClick(view->viewport(), Qt::LeftButton, {}, view->visualRect(branch).center());
        QCOMPARE(combo.currentModelIndex(), branch);

        // Where items are ticked, Return ticks the one that was typed, but not one that Space has just cleared.
        model.item(3)->setCheckable(true);
        // The cases build on each other, starting unticked. Return ticks row 3, and a second
        // Return leaves it ticked rather than toggling it. Then Space clears it and Return keeps
        // it cleared; in the last case Space ticks it and Return keeps that.
        const struct {
            const char *typed;
            Qt::CheckState state;
        } cases[] = { { "3", Qt::Checked }, { "3", Qt::Checked }, { "3 ", Qt::Unchecked }, { "3 ", Qt::Checked } };
        for (const auto &c : cases) {
            combo.showPopup();
            QTest::keyClicks(view, c.typed);
            QTest::keyClick(view, Qt::Key_Return);
            QVERIFY(!view->isVisible());
            QCOMPARE(model.item(3)->checkState(), c.state);
        }

        // Nor the one that the mouse has come to after ticking another.
        model.item(2)->setCheckable(true);
        combo.showPopup();
        const QRect row = view->visualRect(model.index(3, 0));
        // Eight pixels in from the left of the row is its check box. Row 3 was left ticked above,
        // so this click clears it. Row 2, highlighted afterwards, must not be ticked by Return.
        QTest::mouseClick(view->viewport(), Qt::LeftButton, {}, QPoint(row.left() + 8, row.center().y()));
        QCOMPARE(model.item(3)->checkState(), Qt::Unchecked);
        view->setCurrentIndex(model.index(2, 0));
        QTest::keyClick(view, Qt::Key_Return);
        QCOMPARE(model.item(2)->checkState(), Qt::Unchecked);
    }

    void flowLayoutWraps()
    {
        QWidget host;
        FlowLayout layout(&host, 0, 10, 10);
        for (int height : { 20, 30, 20 }) {
            auto *item = new QWidget;
            item->setFixedSize(40, height);
            layout.addWidget(item);
        }
        host.show();
        // In a width of 100, two items take 40 + 10 + 40 = 90 and a third would need 140, so it
        // wraps. The first line is as high as its tallest item, 30, which puts the second at 30 +
        // 10 = 40 and the total height at 40 + 20 = 60.
        layout.setGeometry(QRect(0, 0, 100, 100));
        QCOMPARE(layout.itemAt(1)->geometry().topLeft(), QPoint(50, 0));
        QCOMPARE(layout.itemAt(2)->geometry().topLeft(), QPoint(0, 40));
        QCOMPARE(layout.heightForWidth(100), 60);
    }

    void elidedLabelReportsWhatIsCutOff()
    {
        ElidedLabel label;
        label.setText("several words several words");
        for (int lines : { 1, 3 }) {
            // One line holds "several words" but not the whole text, which needs two. A height of
            // one line cuts it off, three are enough.
            label.resize(
                label.fontMetrics().horizontalAdvance("several words x"), lines * label.fontMetrics().lineSpacing());
            // Makes the label paint at its new size without being shown.
            label.grab();
            QCOMPARE(label.isElided(), lines == 1);
        }
    }

    void aTipShownRightAfterAnotherStays()
    {
        QWidget owner;
        // The empty text hides the first tip. Its deletion may still be pending when the third
        // call shows a tip, and must not take that one along.
        for (const char *text : { "first", "", "second" })
            MyTooltip::showText(QPoint(100, 100), text, &owner, QRect(0, 0, 10, 10));
        // Carries out pending deletions now instead of leaving them to an event loop.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        const auto tips = owner.findChildren<MyTooltip *>();
        QVERIFY(tips.size() == 1 && tips[0]->isVisible() && tips[0]->text() == "second");

        // Outside the 10 by 10 area the tip was shown for, so a move to this point must hide it.
        const QPoint outside(50, 50);
        QMouseEvent move(QEvent::MouseMove, outside, owner.mapToGlobal(outside), Qt::NoButton, Qt::LeftButton, {});
        QApplication::sendEvent(&owner, &move);
        QVERIFY(!tips[0]->isVisible());
    }

    void blackEndsTheUndefinedColor()
    {
        MyColorButton button;
        button.setUndefined(true);
        QSignalSpy changes(&button, &MyColorButton::colorChanged);
        button.setCurrentColor(Qt::black);
        // The same colour again is no change and must not send a second signal.
        button.setCurrentColor(Qt::black);
        QVERIFY(!button.isUndefined() && changes.size() == 1);
    }

    void sizeEditorShowsCentimetres()
    {
        CropSize size;
        size.unit = CropSize::Metric;
        size.width = 210;
        size.label = "A4";
        DlgSizeEdit dialog;
        QTimer::singleShot(0, &dialog, [&] {
            auto *width = dialog.findChild<QDoubleSpinBox *>("sbWidth");
            // The field shows 210 as 21 centimetres, so adding 0.5 makes 21.5, which is stored as
            // 215. The label "A4" no longer fits and is emptied. The height, never set here, comes
            // back as 1.
            width->setValue(width->value() + 0.5);
            dialog.accept();
        });
        QVERIFY(dialog.editSize(size));
        QVERIFY(size.width == 215 && size.height == 1 && size.label.isEmpty());
    }

    void colorPickerByKeyboard()
    {
        QtColorPicker picker;
        picker.addStandardColors();
        picker.setCurrentColor(QColor(1, 2, 3));
        QCOMPARE(picker.text(), "Custom");
        picker.show();
        picker.click();
        auto *popup = picker.findChild<ColorPickerPopup *>();
        // The focus widget is looked up again for each key, because the arrow keys move the focus
        // within the popup.
        for (Qt::Key key : { Qt::Key_Up, Qt::Key_Left, Qt::Key_Return })
            QTest::keyClick(popup->focusWidget(), key);
        QCOMPARE(picker.text(), "Dark magenta");
        QVERIFY(!popup->isVisible() && !picker.isChecked());
    }
};

TEST_CLASS(SharedWidgetsTest)
#include "sharedwidgets_test.moc"
