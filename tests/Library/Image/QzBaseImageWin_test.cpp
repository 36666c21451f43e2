/*
 * Checks how the library decodes pictures through the Windows Imaging Component, with small COM
 * objects in place of the system's. The test puts its own CoCreateInstance into qz::winApiTable;
 * the factory it returns hands out a stream, a decoder, a frame and a converter. The globals
 * pixelFormat and canConvert steer what these objects answer, and objects counts those still
 * alive. The pixel bytes never change, so the expected colours show how each format is read.
 */
#include <gmock/gmock.h>

#include "PictureFiles.h"
#include "QzImageReaders.h"
#include "QzWinAPI.h"
#include "wincodec.h"

namespace {

using namespace win;
using testing::ElementsAre;

// A system that takes every file for a picture of one pixel, 01 02 03 04 in memory, in the format of this name.
GUID pixelFormat;
// Starts out false and is set halfway through the test, so an unnamed format is first refused and
// then converted.
bool canConvert;
int objects = 0;

template <class Interface>
struct Object : ReferenceCounted<Interface> {
    // Counting here and in the destructor covers all the fakes, so a reference that is never
    // released shows at the end.
    Object() { ++objects; }
    ~Object() override { --objects; }
    HRESULT QueryInterface(const GUID&, void**) override { return E_NOINTERFACE; }
};

template <class Interface>
struct Source : Object<Interface> {
    HRESULT GetSize(UINT* width, UINT* height) override {
        *width = *height = 1;
        return S_OK;
    }
    HRESULT GetPixelFormat(GUID* format) override {
        *format = pixelFormat;
        return S_OK;
    }
    HRESULT CopyPixels(const RECT*, UINT pitch, UINT size, BYTE* pixels) override {
        // The picture has a single row, so the size of the buffer must equal the pitch. Formats of
        // three bytes receive 01 02 03.
        EXPECT_EQ(pitch, size);
        for (UINT i = 0; i < size; ++i) pixels[i] = static_cast<BYTE>(i + 1);
        return S_OK;
    }
};

// Gives out the same bytes as a frame does, so a converted picture reads as BGRA 01 02 03 04. It
// agrees to no other target format.
struct Converter : Source<IWICFormatConverter> {
    HRESULT CanConvert(const GUID&, const GUID& to, BOOL* can) override {
        *can = canConvert && to == GUID_WICPixelFormat32bppBGRA;
        return S_OK;
    }
    HRESULT Initialize(IWICBitmapSource*, const GUID&, int, IUnknown*, double, int) override { return S_OK; }
};

struct Decoder : Object<IWICBitmapDecoder> {
    HRESULT GetFrame(UINT, IWICBitmapSource** frame) override {
        *frame = new Source<IWICBitmapSource>;
        return S_OK;
    }
};

struct Stream : Object<IWICStream> {
    // Only files of three bytes open, which is why Decode defaults to that size and another size
    // stands for a failing stream.
    HRESULT InitializeFromMemory(const BYTE*, DWORD size) override { return size == 3 ? S_OK : E_FAIL; }
};

struct Factory : Object<IWICImagingFactory> {
    HRESULT CreateStream(IWICStream** stream) override {
        *stream = new Stream;
        return S_OK;
    }
    HRESULT CreateDecoderFromStream(IWICStream*, const GUID*, int, IWICBitmapDecoder** decoder) override {
        *decoder = new Decoder;
        return S_OK;
    }
    HRESULT CreateFormatConverter(IWICFormatConverter** converter) override {
        *converter = new Converter;
        return S_OK;
    }
};

// Sets the format before loading, since the frame reports it during the load. An empty list means
// the load failed.
std::vector<uint32_t> Decode(const GUID& format, size_t fileSize = 3) {
    pixelFormat = format;
    const pictures::Bytes file(fileSize);
    qz::BaseImage image;
    if (qz::LoadImageToBaseImage(qz::ImageSource(file), image) != 0) return {};
    return pictures::Pixels(image);
}

TEST(PlatformDecoder, TakesWhatNoReaderKnows) {
    EXPECT_EQ(qz::InitializeBaseImageModule(), 0);
    // Starting twice or stopping twice is refused, so the calls have to come in pairs.
    EXPECT_EQ(qz::InitializeBaseImageModule(), -1);
    EXPECT_THAT(Decode(GUID_WICPixelFormat24bppBGR), ElementsAre());  // nor does the real one
    EXPECT_EQ(qz::TerminateBaseImageModule(), 0);
    EXPECT_EQ(qz::TerminateBaseImageModule(), -1);

    qz::LoadWinApiTable();
    // Replaces the entry after the table is loaded and before the module starts again. The cast to
    // the interface comes first because a void pointer carries no type to adjust it by later.
    qz::winApiTable.CoCreateInstance = [](const GUID& id, IUnknown*, DWORD, const GUID&, void** object) -> HRESULT {
        EXPECT_EQ(id, CLSID_WICImagingFactory);
        *object = static_cast<IWICImagingFactory*>(new Factory);
        return S_OK;
    };
    qz::InitializeBaseImageModule();
    // Bytes 01 02 03 04 are blue, green, red, alpha here, hence 0x04030201; with red first they
    // give 0x04010203. Formats without alpha ignore the fourth byte and yield 0 for it.
    EXPECT_THAT(Decode(GUID_WICPixelFormat32bppBGRA), ElementsAre(0x04030201));
    EXPECT_THAT(Decode(GUID_WICPixelFormat32bppRGBA), ElementsAre(0x04010203));
    EXPECT_THAT(Decode(GUID_WICPixelFormat32bppBGR), ElementsAre(0x00030201));
    EXPECT_THAT(Decode(GUID_WICPixelFormat32bppRGB), ElementsAre(0x00010203));
    EXPECT_THAT(Decode(GUID_WICPixelFormat24bppBGR), ElementsAre(0x00030201));
    EXPECT_THAT(Decode(GUID_WICPixelFormat24bppRGB), ElementsAre(0x00010203));
    EXPECT_THAT(Decode({}), ElementsAre());
    canConvert = true;
    EXPECT_THAT(Decode({}), ElementsAre(0x04030201));
    // The converter is still willing, so this refusal comes from the stream.
    EXPECT_THAT(Decode({}, 4), ElementsAre());
    qz::TerminateBaseImageModule();
    // Counted after the module has stopped, so whatever it held until then must be gone as well.
    EXPECT_EQ(objects, 0);
}

}  // namespace
