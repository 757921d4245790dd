// One operation on pictures: a batch action, or an effect of the viewer. An action knows its name, its
// option panel and what it does to a picture, but keeps no state: the parameters of each use travel
// beside it. So one object serves all threads at once, except that panels belong to the GUI thread.
// The ActionRegistry owns the actions.
#pragma once

#include "core/processparams.h"

#include <QMetaType>
#include <QRect>

class QWidget;
struct ZOV_BITMAP;
struct ZOV_FILEINFO;
struct ZOV_METADATA_BLOCK;

// What an action may write into a picture about the file that it becomes.
struct ConvertTarget {
    int counter = 0;         // of the run
    QString destinationPath; // name and extension, without the folder
    // Where metadata are written when the result doesn't keep those of the picture, which templates still read.
    ZOV_METADATA_BLOCK **written = nullptr;
};

class ProcessBase {
public:
    // The order of the menu that adds actions.
    enum Category {
        Add,
        Adjust,
        Blur,
        Channel,
        Enhance,
        Frame,
        Metadata,
        Noise,
        Pixelate,
        Stylize,
        Transform,
        Video,
        CategoryCount,
    };

    virtual ~ProcessBase() = default;

    // English, and shown translated in the context "Convert". Scripts store it, see scriptName().
    virtual const char *name() const = 0;
    // For namedIcon(); null for none.
    virtual const char *iconName() const { return nullptr; }

    // A new option panel, for the caller to own: a DlgConvertPanel, or a mere label.
    virtual QWidget *createWidget() const = 0;
    // Called once after createWidget(), so that one panel may serve several actions.
    virtual void setupWidget(QWidget *) const {}
    virtual ProcessParams params(QWidget *panel) const;
    virtual void setParams(QWidget *panel, const ProcessParams &params) const;

    // Changes the picture in place. `sourcePath` is the file that it was read from.
    virtual bool apply(const QString &sourcePath, ZOV_BITMAP *image, const ProcessParams &params,
        const ConvertTarget &target) const = 0;
    // The same within a rectangle, by those actions that can; the others change the whole picture.
    // An empty rectangle is the whole picture.
    virtual bool applyInRect(const QString &sourcePath, ZOV_BITMAP *image, const QRect &rect,
        const ProcessParams &params, const ConvertTarget &target) const;

    // Whether apply() may change width and height, which updateSize() predicts without the pixels.
    virtual bool changesSize() const { return false; }
    virtual void updateSize(ZOV_FILEINFO *, const ProcessParams &) const {}

    // Whether the result shows the same as before, at most turned, mirrored or with another resolution.
    virtual bool showsTheSame() const { return false; }
    // Whether the user has chosen the colour profile that the result gets, and it is not the usual one.
    virtual bool choosesProfile(const ProcessParams &) const { return false; }

    // ZOV_CLEAN_* flags of what the result must not have again.
    virtual int cleanedMetadata(const ProcessParams &) const { return 0; }

    // As arguments of the command-line converter; empty when it has nothing like it.
    virtual QByteArray commandLine(const ProcessParams &) const { return QByteArray(); }

    int category = Add;
};

// One step of a script.
struct ProcessEntry {
    ProcessBase *process = nullptr; // not owned
    ProcessParams params;
};

Q_DECLARE_METATYPE(ProcessBase *)
