/*
 * Sets up the library for tests of movies and gives them ways to write a film, load it and look at
 * what it shows. A test calls Start, makes a graph with Load, or packs the film with Archive and
 * loads its path, and then reads a pixel with Shown or a frame number with ShownFrame, both of
 * which clear the draw target first. Tear-down checks that nothing stays in the temporary folder
 * and resets the load settings.
 */
#pragma once

#include <gmock/gmock.h>

#include "ArchiveWriter.h"
#include "LibraryTest.h"
#include "QzFile.h"
#include "QzMovie.h"
#include "QzWinAPI.h"
#include "StoredPicture.h"
#include "Watching.h"

using films::Film;
using films::HearKey;
using films::Wait;

inline const Film theoraFilm{"film.ogv", "libtheora", "libvorbis"}, mp4Film{"film.mp4", "mpeg4", "aac"};
// Orange, beside its alpha: half above and none below.
inline const Film alphaFilm{.name = "film.ogv", .frames = 2, .paint = [](int, int x, int y) {
                                return x < 32 ? 0xC04000 : y < 24 ? 0x808080 : 0;
                            }};

// The library with a sound card that plays as the test's clock goes, and an empty folder for temporary files.
class MovieTest : public LibraryTest {
protected:
    MovieTest() {
        std::filesystem::create_directory("temporary");
        setenv("TMPDIR", (folder / "temporary").c_str(), true);
        films::UseTestClockForSound();
        qz::SetUseArchive(true);
    }
    void TearDown() override {
        LibraryTest::TearDown();
        // Counted after the base class's tear-down, so that what is released only there isn't
        // taken for a leftover.
        EXPECT_EQ(TemporaryFiles(), 0);
        unsetenv("TMPDIR");
        qz::movieLoadSettings = {};
        win::testing::Reset();
    }

    static void Start() {
        ASSERT_EQ(qz::InitializeLibrary(), 0);
        qz::SelectDrawTarget(qz::backScreen);
    }

    static void UseDirectShow() {
        // Goes before Start, so the module is already hidden when the library starts.
        qz::ReleaseWinApiTable();
        win::testing::HideModule("Mfreadwrite.dll");
    }

    static int TemporaryFiles() { return std::distance(std::filesystem::directory_iterator("temporary"), {}); }

    static int Load(const std::string& name, const std::vector<uint8_t>& bytes) {
        Write(name, bytes);
        return qz::LoadGraphFile(name.c_str());
    }
    static int Load(const Film& film) { return Load(film.name, films::Make(film)); }

    // Gives the film's path.
    static std::string Archive(const Film& film) {
        packer::ArchiveWriter archive;
        archive.Add(film.name, films::Make(film));
        Write("Films.qza", archive.Write());
        return "Films/" + film.name;
    }

    static uint32_t Shown(int graph, int x, int y) {
        qz::ClearDrawTarget();
        qz::DrawGraphAt(0, 0, graph, true);
        return TakePicture({x, y, x + 1, y + 1}).At(0, 0) & 0xFFFFFF;
    }
    // The grey has equal channels, so the green byte alone gives the frame.
    static int ShownFrame(int graph) { return films::FrameOfGrey(Shown(graph, 4, 4) >> 8 & 0xFF); }

    static std::string Log() { return Read("Log.txt"); }
};

MATCHER_P(IsAbout, color, "") {
    // Byte by byte, so 0x616499 is about 0x646496, and the top byte is ignored.
    return std::ranges::all_of(std::array{0, 8, 16}, [&](int shift) {
        return std::abs(static_cast<int>(arg >> shift & 0xFF) - static_cast<int>(color >> shift & 0xFF)) <= 3;
    });
}
