// pictures.cpp: the program's pictures, drawn from the lines of pictures.txt in whatever size is wanted.
#include <QFont>
#include <QGuiApplication>
#include <QIcon>
#include <QIconEngine>
#include <QImage>
#include <QPainter>
#include <QPainterPath>
#include <QPointer>
#include <QSplashScreen>
#include <QTextStream>
#include <map>

#include "platform/resources.h"
#include "platform/widgets.h"

namespace kdx {

namespace {

// Reads drawings from text once, on first use, and keeps them as vector shapes by name.
// PaintPicture looks one up and scales it to the wanted rectangle; icons, canvases and the splash
// screen all draw through it. Within the text, order matters: a colour has to be defined before
// the shapes that name it, and a shape belongs to the picture line above it.
struct Shape {
  QPainterPath path;
  QColor colour;
  double pen;  // 0: filled
};

// The paths use the units of `size`, which PaintPicture stretches to the target.
struct Picture {
  QSizeF size;
  std::vector<Shape> shapes;
};

// The figure of one line: its commands are explained at the head of pictures.txt.
QPainterPath ReadPath(QTextStream& words) {
  QPainterPath path;
  const auto next = [&] {
    double value = 0;
    words >> value;
    return value;
  };
  for (QString command; words >> command, !command.isEmpty();) {
    // Z has no numbers and the only one of V is a height, so neither may take an x from the line.
    const double x = command == "Z" || command == "V" ? 0 : next();
    if (command == "Z")
      path.closeSubpath();
    else if (command == "H")
      path.lineTo(x, path.currentPosition().y());
    else if (command == "V")
      path.lineTo(path.currentPosition().x(), next());
    else {
      const double y = next();
      if (command == "M") path.moveTo(x, y);
      if (command == "L") path.lineTo(x, y);
      if (command == "O") {
        const double radius = next();
        path.addEllipse(QPointF(x, y), radius, radius);
      }
      if (command == "B") {
        // Declarators are evaluated from left to right. As arguments of a single call the three
        // reads would have no fixed order.
        const double width = next(), height = next(), corner = next();
        path.addRoundedRect(x, y, width, height, corner, corner);
      }
      if (command == "A") {
        const double radius = next(), start = next(), sweep = next();
        const QRectF box(x - radius, y - radius, 2 * radius, 2 * radius);
        // Without this an arc that begins the figure would be joined to the origin by a line.
        // Later in a path arcTo does draw a line from the current point to the arc's start.
        if (path.isEmpty()) path.arcMoveTo(box, start);
        path.arcTo(box, start, sweep);
      }
      if (command == "T") {
        QFont font = QGuiApplication::font();
        font.setPixelSize(int(next()));
        font.setHintingPreference(QFont::PreferNoHinting);
        // The text runs to the end of the line, blanks included, so T can only be the last
        // command.
        words.skipWhiteSpace();
        path.addText(x, y, font, words.readLine());
      }
    }
  }
  return path;
}

const std::map<QString, Picture>& Pictures() {
  static const std::map<QString, Picture> pictures = [] {
    std::map<QString, Picture> read;
    std::map<QString, QColor> colours;
    Picture* current = nullptr;
    for (const QString& text : ToToolkit(FindResource("pictures.txt").value_or("")).split('\n', Qt::SkipEmptyParts)) {
      QString line = text;
      QTextStream words(&line);
      QString word;
      words >> word;
      if (word.isEmpty() || word.startsWith('#')) continue;
      QString name;
      if (word == "colour") {
        words >> name >> word;
        colours[name] = QColor(word);
      } else if (word == "picture") {
        double width = 0, height = 0;
        words >> name >> width >> height;
        // The pointer stays good while more pictures are added, since a map does not move its
        // elements. A repeated name gets the new size and keeps its earlier shapes.
        current = &read[name];
        current->size = {width, height};
      } else if (current) {
        double pen = 0;
        // Other shapes have no pen width in their line and keep 0, which means filled.
        if (word == "line") words >> pen;
        words >> name;
        const QPainterPath path = ReadPath(words);
        current->shapes.push_back({path, name.startsWith('#') ? QColor(name) : colours[name], pen});
      }
    }
    return read;
  }();
  return pictures;
}

const Picture* Find(const QString& name) {
  const auto found = Pictures().find(name);
  return found == Pictures().end() ? nullptr : &found->second;
}

// Keeps just the name and draws anew for each size asked for, so icons stay sharp when enlarged.
class Engine : public QIconEngine {
 public:
  explicit Engine(std::string_view name) : name_(name) {}
  QIconEngine* clone() const override { return new Engine(name_); }

  void paint(QPainter* painter, const QRect& where, QIcon::Mode mode, QIcon::State) override {
    // PaintPicture saves and restores the painter inside this call, so the opacity holds for all
    // its shapes.
    if (mode == QIcon::Disabled) painter->setOpacity(0.3);
    PaintPicture(*painter, name_, where);
  }

  QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State state) override {
    QPixmap picture(size);
    // A new pixmap has undefined contents, which would show around the shapes.
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    paint(&painter, QRect(QPoint(), size), mode, state);
    return picture;
  }

 private:
  std::string name_;
};

// Turns null when the window is deleted, so RemoveSplash may be called twice or without a splash.
QPointer<QSplashScreen> splash;

}  // namespace

void PaintPicture(QPainter& painter, std::string_view name, const QRectF& where) {
  const Picture* const picture = Find(ToToolkit(name));
  if (!picture) return;
  painter.save();
  painter.setRenderHint(QPainter::Antialiasing);
  painter.translate(where.topLeft());
  // Each direction has its own factor, and pens scale along: a picture of 32 by 32 painted into 64
  // by 48 grows by 2 and 1.5.
  painter.scale(where.width() / picture->size.width(), where.height() / picture->size.height());
  for (const Shape& shape : picture->shapes) {
    if (shape.pen > 0)
      painter.strokePath(shape.path, QPen(shape.colour, shape.pen, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    else
      painter.fillPath(shape.path, shape.colour);
  }
  painter.restore();
}

QSize PictureSize(std::string_view name) {
  const Picture* const picture = Find(ToToolkit(name));
  return picture ? picture->size.toSize() : QSize();
}

QIcon ToolPicture(std::string_view name) { return QIcon(new Engine(name)); }

void Canvas::Picture(std::string_view name) {
  // The image borrows the canvas's memory instead of copying it, so painting on it changes the
  // canvas directly.
  QImage image(reinterpret_cast<uchar*>(pixels_.data()), width_, height_, QImage::Format_RGB32);
  QPainter painter(&image);
  PaintPicture(painter, name, image.rect());
  painter.end();
  Touch(0, 0, width_, height_);
}

void ShowSplash() {
  const QSize size = PictureSize("STARTUP");
  if (size.isEmpty()) return;
  // At a pixel ratio of 2, a picture of 400 by 300 gets 800 by 600 pixels but is still painted in
  // units of 400 by 300.
  QPixmap picture(size * qGuiApp->devicePixelRatio());
  picture.setDevicePixelRatio(qGuiApp->devicePixelRatio());
  QPainter painter(&picture);
  PaintPicture(painter, "STARTUP", QRectF(QPointF(), size));
  painter.end();
  splash = new QSplashScreen(picture);
  splash->show();
  // Draws at once instead of waiting for the event loop.
  splash->repaint();
}

void RemoveSplash() { delete splash; }

}  // namespace kdx
