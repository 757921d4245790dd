#include "tools/print/dlgprint.h"
#include "ui_dlgprint.h"

#include "core/displaytext.h"
#include "core/pathparts.h"
#include "core/settingsfields.h"
#include "core/settingshelper.h"
#include "core/viewsettings.h"
#include "modules/entrypoint.h"
#include "modules/printer.h"
#include "tools/actions/positions.h"
#include "tools/print/printjob.h"
#include "tools/print/printpresets.h"
#include "widgets/diskanswer.h"
#include "widgets/formbinder.h"
#include "widgets/longwork.h"
#include "widgets/notice.h"

#include <QPageLayout>
#include <QTextEdit>
#include <QtConcurrent>

static const QString defaultCaption = "{Filename}";
static constexpr int previewSide = 1000; // of all pictures of a page together

void DlgPrint::execForPicture(QWidget *parent, const PictureSource &picture)
{
    run(parent, { picture }, qMax(0, picture.page));
}

void DlgPrint::execForFiles(QWidget *parent, const QStringList &paths)
{
    if (!paths.isEmpty())
        run(parent, pictureSources(paths), -1);
}

static Printer *openPrinter()
{
    const auto create = moduleEntryPoint<decltype(createPrinter)>("printer", "createPrinter");
    return create ? create() : nullptr;
}

void DlgPrint::run(QWidget *parent, const PictureSources &files, int shownPage)
{
    const auto counted = askDiskForMany(QString(), [files](LongWork &work) {
        PictureSources pages;
        work.count = files.size();
        for (int i = 0; i < files.size() && !work.stop; ++i, ++work.done)
            pages += pagesOf(files[i]);
        return pages;
    });
    if (!counted)
        return;
    const PictureSources pages = *counted;
    const QPointer<DlgPrint> dialog = new DlgPrint(parent, pages, shownPage);
    dialog->ui->gbPages->setVisible(pages.size() > files.size());
    if (!dialog->printer) {
        delete dialog;
        showMessage(parent, tr("Print"), tr("Printing is not available: a part of the program is missing."));
        return;
    }
    SettingsHelper helper("Print");
    restoreDialogState(helper, dialog);
    {
        SettingsFields fields(helper.settings(), SettingsFields::Load);
        dialog->listFields(fields);
    }
    dialog->readPrinter();
    dialog->bind(FormBinder::Load);
    dialog->onSizeChanged(dialog->ui->cbSize->currentIndex());
    dialog->bind(FormBinder::Store); // instead of a damaged or outdated setting, what the form made of it
    dialog->connectControls();
    dialog->showPage(0);
    dialog->exec();
    if (!dialog)
        return;
    SettingsFields fields(helper.settings(), SettingsFields::Save);
    dialog->listFields(fields);
    saveDialogState(helper);
    delete dialog;
}

DlgPrint::DlgPrint(QWidget *parent, const PictureSources &pages, int shownPage)
    : QDialog(parent,
        Qt::Window | Qt::WindowTitleHint | Qt::WindowSystemMenuHint | Qt::WindowMaximizeButtonHint
            | Qt::WindowCloseButtonHint)
    , ui(std::make_unique<Ui::DlgPrint>())
    , printer(openPrinter())
    , allPages(pages)
    , sources(shownPage < 0 ? pages : pages.mid(qMin(shownPage, pages.size() - 1), 1))
    , hasLayout(sources.size() > 1)
{
    ui->setupUi(this);
    ui->buttonBox->button(QDialogButtonBox::Ok)->setText(tr("&Print"));
    ui->cbPosition->addItems(positionNames());
    for (const PrintPreset &preset : readPrintPresets())
        ui->cbSize->addItem(preset.label, preset.size);
    ui->wCaption->setPresetsVisible(false);
    ui->wCaption->setInsertButton(ui->pbInsert);
    ui->wCaption->setXmpEnabled(true);
    ui->gbLayout->setVisible(hasLayout);
    ui->rbPageRange->setChecked(sources.size() < pages.size());
    ui->lePageRange->setText(
        shownPage < 0 ? QString("1-%1").arg(pages.size()) : QString::number(qMin(shownPage + 1, pages.size())));

    const int unitSetting = ViewSettings::instance()->printSizeUnit;
    const bool inches = unitSetting == 0, millimetres = unitSetting == 2;
    unit = inches ? 72 : 72 / (millimetres ? 25.4 : 2.54);
    for (QDoubleSpinBox *spin : findChildren<QDoubleSpinBox *>()) {
        spin->setSuffix(inches ? tr(" in") : millimetres ? tr(" mm") : tr(" cm"));
        spin->setDecimals(millimetres ? 1 : 2);
        spin->setSingleStep(millimetres ? 1 : 0.1);
        spin->setMaximum(7200 / unit);
    }
}

DlgPrint::~DlgPrint()
{
    if (stopLoading)
        *stopLoading = true;
}

void DlgPrint::keyPressEvent(QKeyEvent *event)
{
    // In a number it only confirms what was typed.
    const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (!isEnter || !qobject_cast<QAbstractSpinBox *>(focusWidget()))
        QDialog::keyPressEvent(event);
}

void DlgPrint::listFields(SettingsFields &fields)
{
    fields.field("orientation", options.orientation);
    double left = options.margins.left(), top = options.margins.top(), right = options.margins.right(),
           bottom = options.margins.bottom();
    fields.field("leftMargin", left);
    fields.field("topMargin", top);
    fields.field("rightMargin", right);
    fields.field("bottomMargin", bottom);
    options.margins = QMarginsF(left, top, right, bottom);
    if (hasLayout) {
        fields.field("columns", options.columns);
        fields.field("rows", options.rows);
        fields.field("gap", options.gap);
    }
    fields.field("size", options.size);
    fields.field("box", options.box);
    fields.field("fill", options.fill);
    fields.field("position", options.position);
    fields.field("caption", options.caption);
    fields.field("font", options.font);

    QPagedPaintDevice *device = printer->device();
    QString name = printer->name();
    fields.field("printer", name);
    printer->setName(name);
    const QPageSize before = device->pageLayout().pageSize();
    int id = before.id();
    QSizeF size = before.size(QPageSize::Point);
    fields.field("paper", id);
    fields.field("paperSize", size);
    const QPageSize paper
        = id == QPageSize::Custom ? QPageSize(size, QPageSize::Point) : QPageSize(QPageSize::PageSizeId(id));
    if (paper.isValid())
        device->setPageSize(paper);
}

void DlgPrint::bindLength(FormBinder form, QDoubleSpinBox *spin, double &points) const
{
    double length = points / unit;
    form.field(spin, length);
    points = length * unit;
}

void DlgPrint::bind(FormBinder form)
{
    form.field(ui->cbOrientation, options.orientation);
    double left = options.margins.left(), top = options.margins.top(), right = options.margins.right(),
           bottom = options.margins.bottom();
    bindLength(form, ui->sbLeft, left);
    bindLength(form, ui->sbTop, top);
    bindLength(form, ui->sbRight, right);
    bindLength(form, ui->sbBottom, bottom);
    options.margins = QMarginsF(left, top, right, bottom);
    form.field(ui->sbColumns, options.columns);
    form.field(ui->sbRows, options.rows);
    bindLength(form, ui->sbGap, options.gap);
    bindLength(form, ui->sbWidth, options.box.rwidth());
    bindLength(form, ui->sbHeight, options.box.rheight());
    form.field(ui->cbFill, options.fill);
    form.field(ui->cbPosition, options.position);
    form.field(ui->pbFont, options.font);
    if (form.isLoading()) {
        const int preset = ui->cbSize->findData(options.box);
        const bool known = options.size != PrintOptions::PresetSize || preset >= 0;
        ui->cbSize->setCurrentIndex(
            options.size == PrintOptions::PresetSize ? (known ? preset : int(PrintOptions::OwnSize)) : options.size);
        ui->gbCaption->setChecked(!options.caption.isEmpty());
        ui->wCaption->setText(options.caption.isEmpty() ? defaultCaption : options.caption, defaultCaption);
    } else {
        options.size = qMin(ui->cbSize->currentIndex(), int(PrintOptions::PresetSize));
        if (options.size == PrintOptions::PresetSize)
            options.box = ui->cbSize->currentData().toSizeF();
        options.caption = ui->gbCaption->isChecked() ? ui->wCaption->text() : QString();
    }
}

void DlgPrint::connectControls()
{
    connect(ui->cbSize, qOverload<int>(&QComboBox::currentIndexChanged), this, &DlgPrint::onSizeChanged);
    connect(ui->cbFill, &QCheckBox::toggled, this, [this] { onSizeChanged(ui->cbSize->currentIndex()); });
    onEveryChange(
        { ui->cbOrientation, ui->sbLeft, ui->sbTop, ui->sbRight, ui->sbBottom, ui->sbColumns, ui->sbRows, ui->sbGap,
            ui->cbSize, ui->sbWidth, ui->sbHeight, ui->cbFill, ui->cbPosition, ui->gbCaption, ui->pbFont },
        this, [this] { onOptionsChanged(); });
    connect(ui->wCaption->textEdit(), &QTextEdit::textChanged, this, &DlgPrint::onOptionsChanged);
    connect(ui->rbAllPages, &QRadioButton::toggled, this, &DlgPrint::choosePages);
    connect(ui->lePageRange, &QLineEdit::textEdited, this, [this] {
        ui->rbPageRange->setChecked(true);
        choosePages();
    });
    connect(ui->pbPrinter, &QPushButton::clicked, this, &DlgPrint::onPrinter);
    connect(ui->pbPaper, &QPushButton::clicked, this, &DlgPrint::onPaper);
    connect(ui->tbPrevious, &QToolButton::clicked, this, [this] { showPage(currentPage - 1); });
    connect(ui->tbNext, &QToolButton::clicked, this, [this] { showPage(currentPage + 1); });
    connect(ui->buttonBox, &QDialogButtonBox::accepted, this, &DlgPrint::onPrint);

    // A caption is typed letter by letter.
    reload.setSingleShot(true);
    reload.setInterval(200);
    connect(&reload, &QTimer::timeout, this, &DlgPrint::loadPage);
}

// What its own dialogs may have changed.
void DlgPrint::readPrinter()
{
    QPageLayout layout = printer->device()->pageLayout();
    layout.setUnits(QPageLayout::Point);
    options.paper = layout.pageSize().size(QPageSize::Point);
    // Nothing can be printed nearer to the edge.
    const QMarginsF least = options.leastMargins = layout.minimumMargins(), own = options.margins;
    options.margins = QMarginsF(qMax(own.left(), least.left()), qMax(own.top(), least.top()),
        qMax(own.right(), least.right()), qMax(own.bottom(), least.bottom()));
    const QString file = printer->pdfFile(), name = printer->name();
    ui->lPrinter->setText(!file.isEmpty() ? fileNameOfPath(file) : name.isEmpty() ? tr("None chosen") : name);
    ui->lPrinter->setToolTip(plainToolTip(QDir::toNativeSeparators(file)));
    ui->lPaper->setText(layout.pageSize().name());
}

void DlgPrint::onSizeChanged(int index)
{
    const QSizeF preset = ui->cbSize->itemData(index).toSizeF();
    if (!preset.isEmpty()) {
        ui->sbWidth->setValue(preset.width() / unit);
        ui->sbHeight->setValue(preset.height() / unit);
    }
    for (QWidget *widget : QWidgetList{ ui->sbWidth, ui->lBy, ui->sbHeight })
        widget->setEnabled(index == PrintOptions::OwnSize);
    ui->cbFill->setEnabled(index != PrintOptions::ActualSize);
    for (QWidget *margin : QWidgetList{ ui->sbLeft, ui->sbTop, ui->sbRight, ui->sbBottom })
        margin->setEnabled(index != PrintOptions::FitPage || !ui->cbFill->isChecked());
}

void DlgPrint::onOptionsChanged()
{
    const int perPage = picturesPerPage(options);
    const QString caption = options.caption;
    bind(FormBinder::Store);
    if (picturesPerPage(options) != perPage) {
        showPage(0);
    } else {
        if (options.caption != caption)
            reload.start();
        showLayout();
    }
}

// "1-3, 5", counted from 1. A text that is still being typed may name none.
static QVector<int> pagesInRange(const QString &text, int count)
{
    QVector<int> pages;
    for (const QString &part : text.split(',', Qt::SkipEmptyParts)) {
        const int first = part.section('-', 0, 0).toInt(), last = part.section('-', -1).toInt();
        for (int page = qMax(first, 1); first > 0 && page <= qMin(last, count); ++page)
            pages.append(page - 1);
    }
    return pages;
}

void DlgPrint::choosePages()
{
    sources.clear();
    const QVector<int> chosen = pagesInRange(ui->lePageRange->text(), allPages.size());
    for (int page : chosen)
        sources.append(allPages[page]);
    if (ui->rbAllPages->isChecked())
        sources = allPages;
    ui->buttonBox->button(QDialogButtonBox::Ok)->setEnabled(!sources.isEmpty());
    if (!sources.isEmpty())
        showPage(0);
}

void DlgPrint::showPage(int page)
{
    const int perPage = picturesPerPage(options), pages = (sources.size() + perPage - 1) / perPage;
    currentPage = qBound(0, page, pages - 1);
    ui->lPage->setText(tr("Page %1 of %2").arg(currentPage + 1).arg(pages));
    ui->tbPrevious->setEnabled(currentPage > 0);
    ui->tbNext->setEnabled(currentPage < pages - 1);
    loadPage();
}

void DlgPrint::loadPage()
{
    if (stopLoading)
        *stopLoading = true;
    stopLoading = std::make_shared<std::atomic<bool>>(false);
    const int perPage = picturesPerPage(options), first = currentPage * perPage;
    const int side = qMax(64, previewSide / qMax(options.columns, options.rows));
    const auto load
        = [first, side, pictures = sources.mid(first, perPage), caption = options.caption, stop = stopLoading] {
              PagePictures page;
              page.first = first;
              for (const PictureSource &source : pictures) {
                  if (*stop)
                      break;
                  const PrintPicture picture = readPicture(source, caption);
                  const QSize box = picture.size.scaled(side, side, Qt::KeepAspectRatio).toSize();
                  const QImage preview = picture.size.isEmpty() ? QImage() : printedPicture(source, box);
                  page.pictures += picture;
                  page.previews += preview;
                  if (preview.isNull())
                      page.pictures.last().size = QSizeF();
              }
              return page;
          };
    askDiskAside(loader.get(), this, 0, load, [this, stop = stopLoading](const PagePictures &page, bool) {
        if (!*stop)
            onPageLoaded(page);
    });
}

void DlgPrint::onPageLoaded(const PagePictures &loaded)
{
    shown = loaded;
    showLayout();
}

void DlgPrint::showLayout()
{
    if (shown.first != currentPage * picturesPerPage(options))
        return;
    QVector<QSizeF> sizes;
    QStringList captions;
    for (const PrintPicture &picture : qAsConst(shown.pictures)) {
        sizes += picture.size;
        captions += picture.caption;
    }
    const PrintPage page = layOutPage(options, sizes);
    ui->wPreview->setPage(page, options, shown.previews, captions);

    const auto isReduced = [](const PrintPlace &place) { return place.reduced; };
    const int unreadable = sizes.count(QSizeF());
    QStringList notes;
    if (std::any_of(page.places.begin(), page.places.end(), isReduced))
        notes += tr("Reduced, since the page has no room for this size");
    if (unreadable > 0)
        notes += tr("%n picture(s) can't be read", nullptr, unreadable);
    ui->lNote->setText(notes.join("\n"));
}

void DlgPrint::onPrinter()
{
    if (printer->choosePrinter(this, tr("OK"))) {
        readPrinter();
        bind(FormBinder::Load);
        showLayout();
    }
}

void DlgPrint::onPaper()
{
    QPagedPaintDevice *device = printer->device();
    const bool landscape = options.orientation == PrintOptions::Landscape;
    device->setPageLayout(QPageLayout(device->pageLayout().pageSize(),
        landscape ? QPageLayout::Landscape : QPageLayout::Portrait, options.margins, QPageLayout::Point));
    if (!printer->choosePaper(this))
        return;
    const QPageLayout layout = device->pageLayout();
    if ((layout.orientation() == QPageLayout::Landscape) != landscape)
        options.orientation = landscape ? PrintOptions::Portrait : PrintOptions::Landscape;
    options.margins = layout.margins(QPageLayout::Point);
    readPrinter();
    bind(FormBinder::Load);
    showLayout();
}

// The user sees only one page before he prints them all.
bool DlgPrint::acceptsReduced()
{
    if (options.size == PrintOptions::FitPage || sources.size() <= picturesPerPage(options))
        return true;
    const QPointer<DlgPrint> alive = this;
    const auto reduced = askDiskForMany(tr("Measuring the pictures..."),
        [options = options, sources = sources](LongWork &work) { return countReduced(options, sources, work); });
    if (!alive || !reduced)
        return false;
    return !*reduced
        || (confirmWarning(this, windowTitle(),
                tr("%n picture(s) will be smaller than you asked for, since the page has no room for this size. Print "
                   "all the same?",
                    nullptr, *reduced),
                QMessageBox::Yes)
            && alive);
}

void DlgPrint::onPrint()
{
    // A PDF file needs a name each time.
    if (printer->pdfFile().isEmpty() && printer->name().isEmpty()) {
        if (!printer->choosePrinter(this, tr("&Print")))
            return;
        readPrinter();
    }
    if (!acceptsReduced())
        return;
    PrintResult result;
    const QPointer<DlgPrint> alive = this;
    runLongWork(tr("Printing..."), [&result, printer = printer, options = options, sources = sources](LongWork &work) {
        result = printPictures(*printer, options, sources, work);
    });
    if (!alive || result.status == PrintResult::Stopped)
        return;
    QStringList messages;
    if (result.status == PrintResult::Failed && result.unreadable.size() < sources.size())
        messages += tr("The printer reports an error. Not everything was printed.");
    if (!result.unreadable.isEmpty())
        messages += tr("%n file(s) could not be read:", nullptr, result.unreadable.size()) + '\n'
            + firstNames(result.unreadable);
    if (!messages.isEmpty())
        showMessage(this, windowTitle(), messages.join("\n\n"));
    if (alive && result.status == PrintResult::Printed)
        accept();
}

#include "moc_dlgprint.cpp"
