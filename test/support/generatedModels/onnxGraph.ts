import proto from 'onnx-proto'

const { ModelProto, TensorProto, AttributeProto } = proto.onnx

const ELEMENT_TYPES = {
  float32: TensorProto.DataType.FLOAT,
  int32: TensorProto.DataType.INT32,
  int64: TensorProto.DataType.INT64,
}

type Value = proto.onnx.IValueInfoProto
type Node = proto.onnx.INodeProto
type Constant = proto.onnx.ITensorProto

/** An input or output of a graph. A text in `shape` names a dimension of any size. */
export function value(
  name: string,
  type: keyof typeof ELEMENT_TYPES,
  shape: (number | string)[],
): Value {
  const dim = shape.map((size) =>
    typeof size === 'number' ? { dimValue: size } : { dimParam: size },
  )
  return { name, type: { tensorType: { elemType: ELEMENT_TYPES[type], shape: { dim } } } }
}

/** An operator of opset 13 with one output. Attributes are integers or lists of them. */
export function node(
  opType: string,
  inputs: string[],
  output: string,
  attributes: Record<string, number | number[]> = {},
): Node {
  const attribute = Object.entries(attributes).map(([name, setting]) =>
    typeof setting === 'number'
      ? { name, type: AttributeProto.AttributeType.INT, i: setting }
      : { name, type: AttributeProto.AttributeType.INTS, ints: setting },
  )
  return { opType, input: inputs, output: [output], attribute }
}

/** A float constant whose element at each index is `at(...index)`. */
export function floats(name: string, dims: number[], at: (...index: number[]) => number): Constant {
  const elements = (index: number[]): number[] => {
    const size = dims[index.length]
    if (size === undefined) return [at(...index)]
    return Array.from({ length: size }, (_, position) => elements([...index, position])).flat()
  }
  return { name, dims, dataType: ELEMENT_TYPES.float32, floatData: elements([]) }
}

/** A one-dimensional int64 constant, as shapes and axes are given. */
export function integers(name: string, values: number[]): Constant {
  return { name, dims: [values.length], dataType: ELEMENT_TYPES.int64, int64Data: values }
}

interface Graph {
  inputs: Value[]
  outputs: Value[]
  nodes: Node[]
  constants?: Constant[]
  metadata?: Record<string, string | number>
}

/** The bytes of an `.onnx` file; the same graph always gives the same bytes. */
export function encodeModel({ inputs, outputs, nodes, constants, metadata }: Graph): Uint8Array {
  return ModelProto.encode({
    irVersion: 8,
    opsetImport: [{ domain: '', version: 13 }],
    graph: { name: 'graph', input: inputs, output: outputs, node: nodes, initializer: constants },
    metadataProps: Object.entries(metadata ?? {}).map(([key, text]) => ({ key, value: `${text}` })),
  }).finish()
}
