/*
 * Connects the position, fit and zoom signals of two views in both directions. All connections
 * share one flag, which is set while a follower is being moved and so stops the echo. The follower
 * is the context of each connection, so the link ends when either view is destroyed.
 */
#include "views/picture/linkedviews.h"

#include "views/picture/mybitmapview.h"

#include <QScopedValueRollback>

#include <functional>
#include <memory>

void linkViews(MyBitmapView *one, MyBitmapView *other)
{
    // While one follows, its own signals move nobody.
    const auto following = std::make_shared<bool>(false);
    const auto follow = [&](MyBitmapView *leader, MyBitmapView *follower) {
        const auto link = [=](void (MyBitmapView::*signal)(int), const std::function<void(int)> &repeat) {
            QObject::connect(leader, signal, follower, [=](int value) {
                if (*following)
                    return;
                const QScopedValueRollback<bool> guard(*following, true);
                repeat(value);
            });
        };
        link(&MyBitmapView::xPositionChanged, [=](int x) { follower->setXPosition(x); });
        link(&MyBitmapView::yPositionChanged, [=](int y) { follower->setYPosition(y); });
        link(&MyBitmapView::fitChanged, [=](int mode) { follower->setFit(mode); });
        link(&MyBitmapView::zoomChanged, [=](int zoom) {
            // setZoom leaves NoFit behind when it changes the zoom, so the mode must be copied
            // after it.
            follower->setZoom(zoom);
            // A picture that fits goes on fitting, also where its view is a pixel narrower.
            follower->setFit(leader->fitMode());
        });
    };
    follow(one, other);
    follow(other, one);
}
