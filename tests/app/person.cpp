// Somebody who sits at the program itself. The program loads him as it loads the driver of a keyboard:
//
//     QT_QPA_GENERIC_PLUGINS=person:<file>
//
// The file tells what he does, a line for each step. He waits for what he needs, and kills the program after half a
// minute in vain.
//
//     see [run.kpp]         a window whose title or text says so
//     choose Save As...     an entry of the menu
//     type /tmp/run.kpp     into the line where the text cursor stands, and Enter
//     press Save            a button of the window in front
//     close                 the main window, by the button of its frame

#include <QGenericPlugin>
#include <QtWidgets>

#include <cstdio>

class Person : public QObject {
public:
    explicit Person(const QString& plan)
    {
        QFile file(plan);
        if (file.open(QFile::ReadOnly)) steps = QString::fromUtf8(file.readAll()).split('\n', Qt::SkipEmptyParts);
        GoOn();
    }

private:
    void GoOn() { QTimer::singleShot(20, this, &Person::Act); }

    void Act()
    {
        if (steps.isEmpty()) return;
        const QString verb = steps[0].section(' ', 0, 0), what = steps[0].section(' ', 1);
        if (std::function<void()> act = Find(verb, what)) {
            steps.removeFirst();
            since.restart();
            GoOn();    // before a dialog opens
            act();
        } else if (since.elapsed() > 30000) {
            std::fprintf(stderr, "cannot %s\n", qPrintable(steps[0]));
            for (QWidget* window : QApplication::topLevelWidgets())
                if (window->isVisible()) std::fprintf(stderr, "open: %s\n", qPrintable(ReadWindow(*window)));
            std::_Exit(99);
        } else {
            GoOn();
        }
    }

    static QString ReadWindow(const QWidget& window)
    {
        QString text = window.windowTitle();
        for (const QLabel* label : window.findChildren<QLabel*>()) text += " | " + label->text();
        return text;
    }

    // What he would do now; empty while it is not possible.
    static std::function<void()> Find(const QString& verb, const QString& what)
    {
        QWidget* const modal = QApplication::activeModalWidget();
        for (QWidget* window : QApplication::topLevelWidgets()) {
            if (!window->isVisible() || (modal && verb != "see" && window != modal)) continue;
            if (verb == "see" && ReadWindow(*window).contains(what)) return [] {};
            if (verb == "press")
                for (QAbstractButton* button : window->findChildren<QAbstractButton*>())
                    if (button->text().remove('&') == what && button->isVisible() && button->isEnabled())
                        return [=] { button->click(); };
            if (verb == "type" && window == modal)
                if (auto* line = qobject_cast<QLineEdit*>(window->focusWidget())) 
                    return [=] {
                        line->setText(what);
                        QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier);
                        QCoreApplication::sendEvent(line, &enter);
                    };
            if (auto* main = qobject_cast<QMainWindow*>(window); main && !main->parentWidget()) {
                if (verb == "close") return [=] { main->windowHandle()->close(); };
                if (verb != "choose") continue;
                for (const QMenu* menu : main->menuBar()->findChildren<QMenu*>())
                    for (QAction* entry : menu->actions())
                        if (entry->text().remove('&') == what && entry->isEnabled()) return [=] { entry->trigger(); };
            }
        }
        return {};
    }

    QStringList steps;
    QElapsedTimer since = [] { QElapsedTimer now; now.start(); return now; }();
};

class PersonPlugin : public QGenericPlugin {
    Q_OBJECT
    Q_PLUGIN_METADATA(IID QGenericPluginFactoryInterface_iid FILE "person.json")
public:
    QObject* create(const QString&, const QString& plan) override { return new Person(plan); }
};

#include "person.moc"
